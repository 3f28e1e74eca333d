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
               (birthDate.empty() ? "" : ", born " + FormatDicomDate(birthDate));
    }
};

std::vector<Patient> GetSelectedPatients(const DMWorkList& workList) {
    std::vector<Patient> patients;
    for (const auto* const study : workList.GetSelectedStudies()) {
        const auto find = [&](std::uint32_t tag) {
            return study->GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
        };
        const Patient patient{find(tag::PatientID), find(tag::PatientName), find(tag::PatientBirthDate)};
        if (!patient.id.empty() && std::ranges::find(patients, patient) == patients.end())
            patients.push_back(patient);
    }
    return patients;
}

std::vector<Patient> AskForPatients(const std::string& id, const DMArchiveLocation& archive) {
    DMDataset question;
    question.SetValue(tag::QueryRetrieveLevel, "STUDY");
    question.SetValue(tag::PatientID, id);
    for (const auto tag : {tag::PatientName, tag::PatientBirthDate, tag::StudyInstanceUID})
        question.SetValue(tag, "");
    std::vector<Patient> patients;
    platform::RunInBackground("Asking " + archive.GetName() + "...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade facade;
        facade.SetStopToken(stop);
        facade.Connect(archive.GetConnectionString(), DicomConnectionType::Archive, DicomCommandKind::Query,
                       archive.GetAETitle(), 0);
        facade.LimitSilence(20s);
        for (const auto& study : facade.Query(question)) {
            const auto find = [&](std::uint32_t tag) { return study->FindValue(tag).value_or(""); };
            if (find(tag::PatientID) == id) // an ID may have a "*" in it
                patients.push_back({id, find(tag::PatientName), find(tag::PatientBirthDate)});
        }
    });
    return patients;
}

bool WantsCopy(const std::string& doubt) {
    return platform::ShowMessageBox({.text = doubt + "\n\nCopy the images all the same?",
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Warning,
                                     .defaultIsNo = true}) == platform::IDYES;
}

// Each hospital numbers its patients itself. Where the same ID is somebody else's, both would be one patient to many.
bool IsForSamePatient(const Patient& patient, const DMArchiveLocation& destination) {
    const auto owners = AskForPatients(patient.id, destination);
    const auto other = std::ranges::find_if(owners, [&](const auto& owner) { return !patient.IsSameAs(owner); });
    return other == owners.end() ||
           WantsCopy("In " + destination.GetName() + " the patient ID " + patient.id +
                     " belongs to somebody else.\n\nThere: " + other->Describe() + "\nHere: " + patient.Describe());
}

bool IsForSamePatients(const std::vector<Patient>& patients, const DMArchiveLocation& destination) {
    try {
        return std::ranges::all_of(patients,
                                   [&](const auto& patient) { return IsForSamePatient(patient, destination); });
    } catch (const DMException& exception) {
        LogException(LogLevel::Warn, exception);
        const DMErrorCode code = exception.GetErrorCode();
        if (code == DMDicomErrorCode::USER_CANCELLED)
            return false;
        const bool canBeSearched = // not all that take images can
            code != DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT && code != DMDicomErrorCode::ASSOCIATION_REJECTED;
        return !canBeSearched || WantsCopy(destination.GetName() + " does not tell whose the patient's ID is there.");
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
    if (!IsForSamePatients(GetSelectedPatients(document.GetCurrentWorkList()), destination))
        return;
    // The list of images may have changed meanwhile.
    DMLumedraWorkflow(document.GetOperations().CreateObserver())
        .CopyTo(document.GetCurrentWorkList().GetSelectedImageElements(), profile, destination);
}
