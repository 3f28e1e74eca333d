#include "LumedraGUI/Dialogs/Archives/CopyToArchive.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Requests/DMDicomCommandFacade.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraGUI/Dialogs/Archives/DMSelectDataBaseLocationDialog.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <functional>
#include <ranges>
#include <set>

using namespace std::chrono_literals;

namespace {

struct Patient { // as stored
    std::string id;
    std::string name;
    std::string birthDate;

    bool operator==(const Patient&) const = default;

    bool IsNameKnown() const { return !name.empty() && !HasLostItsLetters(name); }

    bool IsSameAs(const Patient& other) const {
        const bool areBirthDatesKnown = !birthDate.empty() && !other.birthDate.empty();
        if (areBirthDatesKnown && birthDate != other.birthDate)
            return false;
        if (!IsNameKnown() || !other.IsNameKnown())
            return areBirthDatesKnown || *this == other;
        return DoNamesAgree(name, other.name) ||
               Person(id, name, birthDate).IsSameAs({other.id, other.name, other.birthDate});
    }

    std::string Describe() const {
        return (IsNameKnown() ? FormatPersonName(name) : "(name unknown)") +
               (birthDate.empty() ? "" : ", born " + FormatDicomDate(birthDate)) +
               (id.empty() ? ", without ID" : ", ID " + id);
    }
};

struct Study {
    explicit Study(const std::function<std::string(std::uint32_t)>& find)
        : uid(find(tag::StudyInstanceUID)),
          patient{find(tag::PatientID), find(tag::PatientName), find(tag::PatientBirthDate)} {}

    std::string uid;
    Patient patient;
};

std::vector<Study> GetSelectedStudies(const DMWorkList& workList) {
    std::vector<Study> studies;
    for (const auto* const study : workList.GetSelectedStudies())
        studies.emplace_back([&](std::uint32_t tag) {
            return study->GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
        });
    return studies;
}

std::vector<Study> FindStudies(DMDicomCommandFacade& archive, std::uint32_t key, const std::string& value) {
    DMDataset question;
    question.SetValue(tag::QueryRetrieveLevel, "STUDY");
    for (const auto tag : {tag::PatientID, tag::PatientName, tag::PatientBirthDate, tag::StudyInstanceUID})
        question.SetValue(tag, tag == key ? value : "");
    std::vector<Study> studies;
    for (const auto& study : archive.Query(question)) {
        const auto find = [&](std::uint32_t tag) { return study->FindValue(tag).value_or(""); };
        if (find(key) == value) // an ID may have a "*" in it
            studies.emplace_back(find);
    }
    return studies;
}

// What the archive has of these patients, and these studies themselves, whosever they are there.
std::vector<Study> AskFor(const std::vector<Study>& studies, const DMArchiveLocation& archive) {
    std::set<std::pair<std::uint32_t, std::string>> keys;
    for (const Study& study : studies) {
        keys.emplace(tag::StudyInstanceUID, study.uid);
        keys.emplace(tag::PatientID, study.patient.id);
    }
    std::vector<Study> found;
    platform::RunInBackground("Asking " + archive.GetName() + "...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade facade;
        facade.SetStopToken(stop);
        facade.Connect(archive.GetConnectionString(), DicomConnectionType::Archive, DicomCommandKind::Query,
                       archive.GetAETitle(), 0);
        facade.LimitSilence(20s);
        for (const auto& [key, value] : keys)
            if (!value.empty()) // which to the archive means any
                std::ranges::move(FindStudies(facade, key, value), std::back_inserter(found));
    });
    return found;
}

bool WantsCopy(const std::string& doubt) {
    return platform::ShowMessageBox({.text = doubt + "\n\nCopy the images all the same?",
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Warning,
                                     .defaultIsNo = true}) == platform::IDYES;
}

// Each hospital numbers its patients itself. Where the same ID is somebody else's, both would be one patient to many.
// Where the study is somebody else's, one of the archives has been corrected: the copy would take that back, or leave
// the study with both patients.
std::string FindDoubt(const Study& here, const Study& there) {
    const bool haveSameId = here.patient.id == there.patient.id;
    if (haveSameId && here.patient.IsSameAs(there.patient))
        return "";
    if (haveSameId && !here.patient.id.empty())
        return "the patient ID " + here.patient.id + " belongs to somebody else.";
    return here.uid == there.uid ? "a selected study belongs to another patient." : "";
}

// One question for all of them.
bool AreForSamePatients(const std::vector<Study>& studies, const DMArchiveLocation& destination) {
    constexpr std::size_t mostDoubts = 5;
    std::vector<std::string> doubts;
    const auto present = AskFor(studies, destination);
    for (const Study& here : studies)
        for (const Study& there : present)
            if (const std::string doubt = FindDoubt(here, there); !doubt.empty()) {
                const std::string text = "In " + destination.GetName() + " " + doubt +
                                         "\nThere: " + there.patient.Describe() + "\nHere: " + here.patient.Describe();
                if (std::ranges::find(doubts, text) == doubts.end())
                    doubts.push_back(text);
            }
    std::string text;
    for (const auto& doubt : doubts | std::views::take(mostDoubts))
        text += (text.empty() ? "" : "\n\n") + doubt;
    if (doubts.size() > mostDoubts)
        text += "\n\nThe same holds for " + std::to_string(doubts.size() - mostDoubts) + " others.";
    return doubts.empty() || WantsCopy(text);
}

bool WantsCopyFor(const std::vector<Study>& studies, const DMArchiveLocation& destination) {
    try {
        return AreForSamePatients(studies, destination);
    } catch (const DMException& exception) {
        LogException(LogLevel::Warn, exception);
        const DMErrorCode code = exception.GetErrorCode();
        if (code == DMDicomErrorCode::USER_CANCELLED)
            return false;
        const bool canBeSearched = // not all that take images can
            code != DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT && code != DMDicomErrorCode::ASSOCIATION_REJECTED;
        return !canBeSearched || WantsCopy(destination.GetName() + " does not tell whose the studies are there.");
    }
}

// The newest first.
std::vector<std::string> GetOtherArchives(const DMArchiveLocationList& locations, const DMArchiveLocation& source) {
    std::vector<std::string> names;
    for (const auto& location : locations)
        if (location.get() != &source && location->GetLocationType() == ArchiveLocationType::Archive)
            names.insert(names.begin(), location->GetName());
    return names;
}

} // namespace

void CopyToArchive(DMLumedraDoc& document, QWidget* parent) {
    const DMPACSProfile& profile = *document.GetPACSProfileManager().GetSelectedProfile();
    const DMArchiveLocationList& locations = document.GetArchiveLocations();
    const DMArchiveLocation* const source = profile.GetArchiveLocation();
    if (!source)
        return (void)platform::ShowMessageBox(platform::LoadString(text::NoImagesSelected));
    if (source->GetLocationType() != ArchiveLocationType::Archive)
        return (void)platform::ShowMessageBox(
            "Images of a disc come into an archive by \"Import Selected Images\" in the menu "
            "\"Quality Control\", which checks whose they are.");
    const auto archives = GetOtherArchives(locations, *source);
    if (archives.empty())
        return (void)platform::ShowMessageBox(platform::LoadString(text::OnlyOneArchive));
    if (!document.GetCurrentWorkList().HasSelectedImages())
        return (void)platform::ShowMessageBox(platform::LoadString(text::NoImagesSelected));

    DMSelectDataBaseLocationDialog dialog("Select Archive Location", "Select an Archive Location to &copy to...",
                                          archives, archives.front(), parent);
    if (dialog.DoModal() != platform::IDOK)
        return;
    const DMArchiveLocation& destination = *locations.FindArchiveLocation(dialog.GetChosenName());
    if (destination.GetAETitle().empty())
        return (void)platform::ShowMessageBox(platform::LoadString(text::DestinationWithoutTitle));
    if (!WantsCopyFor(GetSelectedStudies(document.GetCurrentWorkList()), destination))
        return;
    // The list of images may have changed meanwhile.
    DMLumedraWorkflow(document.GetOperations().CreateObserver())
        .CopyTo(document.GetCurrentWorkList().GetSelectedImageElements(), profile, destination);
}
