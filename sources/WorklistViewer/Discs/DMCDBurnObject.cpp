#include "WorklistViewer/Discs/DMCDBurnObject.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "Disctor/DiscWriter.h"
#include "Disctor/Disctor.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/ListAnew.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "WorklistViewer/Discs/DiscDialogs.h"
#include "WorklistViewer/Discs/DiscFiller.h"
#include "WorklistViewer/Discs/DiscViewer.h"

#include <QDateTime>
#include <QFileInfo>
#include <QScopeGuard>

#include <fstream>

using namespace std::chrono_literals;

namespace {

constexpr unsigned burningFailed = 4010;
constexpr unsigned wantsMoreImages = 4082;

// The archive is to have what the user has measured a moment ago.
bool LetStore(std::vector<DMDicomTreeElement*> images, const AttributeWriter& writer) {
    const auto isStored = [&](const auto* image) {
        return std::ranges::none_of(std::array{tag::GraphAttribute, tag::PixPm, tag::Transforms},
                                    [&](const auto tag) { return writer.IsStoring(*image, tag); });
    };
    std::erase_if(images, isStored);
    return platform::LetUserWait({.isOver = [&] { return std::ranges::all_of(images, isStored); },
                                  .getText = [] { return "Storing in the archive what was measured..."; }});
}

// Beside a disc lies whose images are on it, "Berg, Bo (B1); Hansen, Anna (A1)", as long as it is not being filled.
std::string ReadPatients(const DiscSession& disc) {
    std::string patients;
    std::ifstream file(disc.GetNote());
    std::getline(file, patients);
    return patients;
}

std::string GetDay(const DiscSession& disc) { // when it was filled
    return FormatDicomDate(QFileInfo(disc.GetNote().c_str()).lastModified().toString("yyyyMMdd").toStdString());
}

void NotePatients(const DiscSession& disc, const std::string& patients) {
    std::ofstream(disc.GetNote()) << patients << '\n';
}

bool HasPatient(const std::string& patients, const std::string& patient) {
    return ("; " + patients + ";").find("; " + patient + ";") != std::string::npos;
}

void BurnDisc(const DiscSession& disc) {
    const bool isBurned = LetUserWaitFor([] { return "Writing the CD..."; },
                                         [&](const std::stop_token&) { return BurnCDNow(disc.GetNumber(), 1) != 0; });
    Show(isBurned ? DescribeLastDisc()
                  : platform::LoadString(burningFailed) + "." + DescribeLastDisc() +
                        "\nIts images are kept: the next \"Copy to CD\" offers them again.");
}

} // namespace

void DMCDBurnObject::CopyToCD(const DMWorkList& workList, const DMPACSProfile& profile) {
    auto& operations = document.GetOperations();
    if (!LetStore(workList.GetSelectedImageElements(), operations.GetAttributeWriter()))
        return;
    const ChosenAnew chosen = ListAnew(workList, *profile.GetArchiveLocation(), 10min);
    if (!chosen.workList)
        return Show("The archive has not told its images. Nothing was copied.");
    if (chosen.workList->GetImages().empty())
        return Show(chosen.missing + "Nothing was copied.");
    const auto images = chosen.workList->GetSelectedImages();
    const auto getValue = [&](std::uint32_t tag) {
        return images.front()->GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
    };
    const std::string id = getValue(tag::PatientID), patient = FormatPatient(getValue(tag::PatientName), id);
    if (id.empty()) // he may be somebody else than the one whose disc waits
        disc.reset();
    if (!ProvideDisc(patient))
        return;

    const std::string former = ReadPatients(*disc);
    disc->KeepImages();
    auto goBack = qScopeGuard([&] {
        disc->RestoreImages();
        disc->GetDicomFiles().empty() ? RemoveDisc() : NotePatients(*disc, former);
    });
    std::filesystem::remove(disc->GetNote());
    std::string patients = former;
    if (!HasPatient(patients, patient))
        patients += (patients.empty() ? "" : "; ") + patient;
    std::set<std::string> wholeStudies;
    for (const auto* const study : workList.GetSelectedStudies())
        if (IsChosenWhole(*study))
            wholeStudies.insert(study->GetAttributeValue(tag::StudyInstanceUID).value_or(""));
    DiscFiller filler(*disc, operations, profile, wholeStudies, [&] {
        patients = patient;
        return WriteFullDisc(chosen.missing + filler.DescribeDoubts());
    });
    if (!filler.Add(images))
        return;
    const std::string doubts = chosen.missing + filler.DescribeDoubts();
    if (disc->GetDicomFiles().empty())
        return Show(doubts + "No CD is written.");
    if (!doubts.empty() && !Ask(doubts + "\nGo on with this CD? Else they are not copied.", true))
        return;
    NotePatients(*disc, patients);

    const int answer = platform::ShowMessageBox({.text = platform::LoadString(wantsMoreImages),
                                                 .buttons = platform::MessageBoxButtons::YesNoCancel,
                                                 .icon = platform::MessageBoxIcon::Information,
                                                 .defaultIsNo = true});
    if (answer == platform::IDCANCEL)
        return;
    goBack.dismiss();
    if (answer == platform::IDYES)
        return;
    BurnDisc(*disc);
    disc.reset();
}

// That which waits for more images of this patient, or what the user wants. False when he wants none now.
bool DMCDBurnObject::ProvideDisc(const std::string& patient) {
    for (const std::int32_t number : DiscSession::FindAll()) {
        const DiscSession left(number);
        const std::string patients = ReadPatients(left);
        const bool isWaiting = disc && disc->GetNumber() == number;
        if (isWaiting && HasPatient(patients, patient))
            return true;
        if (patients.empty()) { // the program ended while it was being filled
            left.Remove();
            continue;
        }
        switch (AskAboutLeftDisc(patients, GetDay(left))) {
        case LeftDisc::Use:
            disc.emplace(number);
            return true;
        case LeftDisc::Burn:
            BurnDisc(left);
            return false;
        case LeftDisc::Remove:
            left.Remove();
            break;
        case LeftDisc::Keep:
            return false;
        }
    }
    return BeginDisc();
}

bool DMCDBurnObject::BeginDisc() {
    std::int32_t number = 0;
    disc.reset();
    if (RetrieveSessionSettings(&number, 0) == 0)
        return false;
    disc.emplace(number);
    if (!AddViewer(*disc))
        RemoveDisc();
    return disc.has_value();
}

// The others go on the next one.
bool DMCDBurnObject::WriteFullDisc(const std::string& doubts) {
    if (!Ask(doubts + "The images need more than one CD.\nWrite this one now, and go on with the next one? Else they "
                      "are not copied.",
             !doubts.empty()))
        return false;
    const bool isWritten = BurnCDNow(disc->GetNumber(), 0) != 0;
    Show(isWritten
             ? DescribeLastDisc() + "\nThe others go on the next one."
             : "The CD has not been written." + DescribeLastDisc() + "\nAll these images have to be copied again.");
    return isWritten;
}

void DMCDBurnObject::RemoveDisc() {
    disc->Remove();
    disc.reset();
}
