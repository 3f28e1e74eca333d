#include "LumedraGUI/Dialogs/Archives/CopyToArchive.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Operations/OwnedStudy.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraGUI/Dialogs/Archives/DMSelectDataBaseLocationDialog.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <set>

using namespace std::chrono_literals;

namespace {

// Each hospital numbers its patients itself. Where the same ID is somebody else's, both would be one patient to many.
// Where the study is somebody else's, one of the archives has been corrected, and the copy would take that back.
std::string DescribeOtherPatients(const std::vector<DMDicomTreeElement*>& studies, const DMArchiveLocation& archive) {
    std::vector<OwnedStudy> chosen;
    std::set<StudyKey> keys;
    for (const auto* const study : studies) {
        const OwnedStudy& here = chosen.emplace_back([&](std::uint32_t tag) {
            return study->GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
        });
        keys.insert({{tag::StudyInstanceUID, here.uid}, {tag::PatientID, here.patient.id}});
    }
    std::set<std::string> others;
    for (const OwnedStudy& there : FindOwnedStudies(keys, archive, 20s))
        for (const OwnedStudy& here : chosen) {
            const bool haveSameId = here.patient.id == there.patient.id;
            if ((haveSameId && !here.patient.id.empty()) || here.uid == there.uid)
                if (!haveSameId || !here.patient.IsSameAs(there.patient))
                    others.insert(there.patient.Describe() + "\n");
        }
    std::string text;
    for (const auto& other : others)
        text += other;
    return text;
}

// One that does not answer gets nothing, but for those that can only take images.
bool MayCopy(const std::vector<DMDicomTreeElement*>& studies, const DMArchiveLocation& archive) {
    try {
        const std::string others = DescribeOtherPatients(studies, archive);
        return others.empty() ||
               platform::ShowMessageBox({.text = "In " + archive.GetName() +
                                                 " this patient ID or study belongs to somebody else:\n" + others +
                                                 "\nCopy the images all the same?",
                                         .buttons = platform::MessageBoxButtons::YesNo,
                                         .defaultIsNo = true}) == platform::IDYES;
    } catch (const DMException& exception) {
        const DMErrorCode code = exception.GetErrorCode();
        if (code == DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT || code == DMDicomErrorCode::ASSOCIATION_REJECTED)
            return true;
        if (code != DMDicomErrorCode::USER_CANCELLED) {
            LogException(LogLevel::Warn, exception);
            platform::ShowMessageBox(archive.GetName() + " does not answer. Nothing was copied.");
        }
        return false;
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
    if (!MayCopy(document.GetCurrentWorkList().GetSelectedStudies(), destination))
        return;
    const auto images = document.GetCurrentWorkList().GetSelectedImageElements(); // which may have changed meanwhile
    if (!images.empty())
        DMLumedraWorkflow(document.GetOperations().CreateObserver()).CopyTo(images, profile, destination);
}
