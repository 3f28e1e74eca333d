#include "WorklistViewer/Discs/DMCDBurnObject.h"

#include "DicomDataModel/DataSets/DMDataset.h"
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
#include "WorklistViewer/QualityControl/DMQualityControlSession.h"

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

// Beside a disc that waits lies whose images are on it: "Berg, Bo (B1); Hansen, Anna (A1)".
std::string ReadPatients(const DiscSession& disc) {
    std::string patients;
    std::ifstream file(disc.GetNote());
    std::getline(file, patients);
    return patients;
}

std::string GetDay(const DiscSession& disc) { // when it was filled
    return FormatDicomDate(QFileInfo(disc.GetNote().c_str()).lastModified().toString("yyyyMMdd").toStdString());
}

bool NotePatients(const DiscSession& disc) {
    std::set<std::string> patients;
    for (const auto& file : disc.GetDicomFiles()) {
        const DMDataset image(file);
        patients.insert(FormatPatient(image.FindValue(tag::PatientName).value_or(""),
                                      image.FindValue(tag::PatientID).value_or("")));
    }
    std::ofstream note(disc.GetNote());
    for (const auto& patient : patients)
        note << (patient == *patients.begin() ? "" : "; ") << patient;
    note.close();
    return note.good();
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

// The others go on the next one.
bool WriteFullDisc(const DiscSession& disc, const std::string& doubts) {
    if (!Ask(doubts + "The images need more than one CD.\nWrite this one now, and go on with the next one? Else they "
                      "are not copied.",
             !doubts.empty()))
        return false;
    const bool isWritten = BurnCDNow(disc.GetNumber(), 0) != 0;
    Show(isWritten
             ? DescribeLastDisc() + "\nThe others go on the next one."
             : "The CD has not been written." + DescribeLastDisc() + "\nAll these images have to be copied again.");
    return isWritten;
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
    const int changes = GetQualityControlSession().GetChangeCount();
    if (id.empty() || changes != changesBefore) // what waits may be somebody else's, or corrected since
        disc.reset();
    std::optional<DiscSession> former;
    std::int32_t number = 0;
    if (!ChooseDisc(patient, former) || RetrieveSessionSettings(&number, 0) == 0)
        return;

    const DiscSession begun(number);
    auto removal = qScopeGuard([&] { begun.Remove(); });
    const std::string noRoom = "There is no room in " + begun.GetFolder().parent_path().string() + ".";
    if (former && !begun.AddAllOf(*former))
        return Show(noRoom);
    if (!former && !AddViewer(begun))
        return;
    std::set<std::string> wholeStudies;
    for (const auto* const study : workList.GetSelectedStudies())
        if (IsChosenWhole(*study))
            wholeStudies.insert(study->GetAttributeValue(tag::StudyInstanceUID).value_or(""));
    DiscFiller filler(begun, operations, profile, wholeStudies, [&] {
        const bool isWritten = WriteFullDisc(begun, chosen.missing + filler.DescribeDoubts());
        if (isWritten)
            disc.reset(); // what waits is on a CD by now
        return isWritten;
    });
    if (!filler.Add(images))
        return;
    const std::string doubts = chosen.missing + filler.DescribeDoubts();
    if (begun.GetDicomFiles().empty())
        return Show(doubts + "No CD is written.");
    if (!doubts.empty() && !Ask(doubts + "\nGo on with this CD? Else they are not copied.", true))
        return;

    const int answer = platform::ShowMessageBox({.text = platform::LoadString(wantsMoreImages),
                                                 .buttons = platform::MessageBoxButtons::YesNoCancel,
                                                 .icon = platform::MessageBoxIcon::Information,
                                                 .defaultIsNo = true});
    if (answer == platform::IDCANCEL)
        return;
    if (!NotePatients(begun)) // with its note it is one that waits
        return Show(noRoom);
    removal.dismiss();
    if (former)
        former->Remove();
    disc = begun;
    changesBefore = changes;
    if (answer == platform::IDYES)
        return;
    BurnDisc(*disc);
    disc.reset();
}

// Tells the disc that the images are added to, if any. False when the user wants none now.
bool DMCDBurnObject::ChooseDisc(const std::string& patient, std::optional<DiscSession>& chosen) const {
    // The program ended while these were being filled.
    for (const std::int32_t number : DiscSession::FindAll())
        if (const DiscSession left(number); !std::filesystem::exists(left.GetNote()))
            left.Remove();
    for (const std::int32_t number : DiscSession::FindAll()) {
        const DiscSession left(number);
        const std::string patients = ReadPatients(left);
        const bool isKnown = disc && disc->GetNumber() == number && HasPatient(patients, patient);
        switch (isKnown ? LeftDisc::Use : AskAboutLeftDisc(patients, GetDay(left))) {
        case LeftDisc::Use:
            chosen = left;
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
    return true;
}
