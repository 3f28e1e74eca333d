#include "WorklistViewer/QualityControl/QualityControlCommands.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionDelete.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionImport.h"
#include "WorklistViewer/QualityControl/DMQualityControlSession.h"
#include "WorklistViewer/QualityControl/DMQualityControlWizard.h"
#include "WorklistViewer/QualityControl/HasNoLogin.h"

namespace {

enum class Change { Edit, Move, Delete, Values };

constexpr int selectedImages = 0; // in place of a level

// What each command changes, and the name of that in the log.
struct ChangeCommand {
    unsigned id;
    Change change;
    int level;
    unsigned description;
};
constexpr ChangeCommand changeCommands[] = {
    {command::ChangeStudyValues, Change::Values, level::Study, 20073},
    {command::ChangeValuesOfSelectedImages, Change::Values, selectedImages, 20072},
    {command::DeletePatient, Change::Delete, level::Patient, 20075},
    {command::DeleteStudy, Change::Delete, level::Study, 20078},
    {command::DeleteSeries, Change::Delete, level::Series, 20077},
    {command::DeleteSelectedImages, Change::Delete, selectedImages, 20076},
    {command::EditPatient, Change::Edit, level::Patient, 20080},
    {command::EditStudy, Change::Edit, level::Study, 20084},
    {command::EditSeries, Change::Edit, level::Series, 20083},
    {command::EditSelectedImages, Change::Edit, selectedImages, 20082},
    {command::MovePatient, Change::Move, level::Patient, 20088},
    {command::MoveStudy, Change::Move, level::Study, 20091},
    {command::MoveSeries, Change::Move, level::Series, 20090},
    {command::MoveSelectedImages, Change::Move, selectedImages, 20089},
    {command::EditLoadedImages, Change::Edit, level::Image, 20079},
    {command::MoveLoadedImages, Change::Move, level::Image, 20087},
    {command::DeleteLoadedImages, Change::Delete, level::Image, 20074},
    {command::ChangeValuesOfLoadedImages, Change::Values, level::Image, 20071},
};

const ChangeCommand& GetChangeCommand(unsigned id) {
    return *std::ranges::find(changeCommands, id, &ChangeCommand::id);
}

// The actions say the same, but menus ask again and again.
bool IsForEverybody(const ChangeCommand& command) {
    return command.change == Change::Values || (command.change == Change::Edit && command.level == level::Patient);
}

bool BelongTogether(const DMQCAction::Images& images, int level) {
    return std::ranges::all_of(
        images, [&](const DMImage* image) { return image->GetAncestor(level) == images.front()->GetAncestor(level); });
}

// The source is one image with a level, or a list of images.
template <class Source, class... Level>
std::unique_ptr<DMQCAction> MakeAction(const ChangeCommand& command, const DMArchiveLocation& location, Source& source,
                                       Level... level) {
    const std::string description = platform::LoadString(command.description);
    switch (command.change) {
    case Change::Edit:
        return std::make_unique<DMQCActionEditExpert>(description, location, source, level...);
    case Change::Delete:
        return std::make_unique<DMQCActionDelete>(description, location, source, level...);
    default:
        return std::make_unique<DMQCActionMove>(description, location, source, level...,
                                                command.change == Change::Values);
    }
}

// Some files of a medium cannot be read any more, or are compressed.
bool WantsOthers(const DMQCAction::Images& selected) {
    const auto isUnreadable = [](const DMImage* image) { return !image->GetDataset(); };
    const auto unreadable = std::ranges::count_if(selected, isUnreadable);
    if (unreadable == 0)
        return true;
    const std::string report = std::to_string(unreadable) + " of the " + std::to_string(selected.size()) +
                               " selected images cannot be read.\n" +
                               (*std::ranges::find_if(selected, isUnreadable))->GetInvalidReason();
    if (unreadable == std::ssize(selected)) {
        platform::ShowMessageBox(report, platform::MessageBoxIcon::Error);
        return false;
    }
    return platform::ShowMessageBox({.text = report + "\nImport the others?",
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .defaultIsNo = true}) == platform::IDYES;
}

// A disc's directory may tell another patient than the images themselves. One of them is wrong.
bool WantsForListedPatient(const DMQCAction::Images& images) {
    for (const DMImage* const image : images) {
        const std::string listed = GetStoredValue(*image, tag::PatientName);
        const std::string own = image->GetDataset()->FindValue(tag::PatientName).value_or("");
        if (!listed.empty() && !own.empty() && !DoNamesAgree(listed, own))
            return platform::ShowMessageBox({.text = "The disc lists images of " + FormatPersonName(listed) +
                                                     " that bear the name " + FormatPersonName(own) +
                                                     ".\nImport them for " + FormatPersonName(listed) + "?",
                                             .buttons = platform::MessageBoxButtons::YesNo,
                                             .defaultIsNo = true}) == platform::IDYES;
    }
    return true;
}

} // namespace

const platform::CommandMap& QualityControlCommands::GetCommandMap() const {
    using Commands = QualityControlCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::QualityControlLogin, &Commands::OnLogin, &Commands::OnUpdateLogin},
            {command::QualityControlLogout, &Commands::OnLogout, &Commands::OnUpdateLogout},
            {{command::ChangeStudyValues, command::ChangeValuesOfSelectedImages},
             &Commands::OnChange,
             &Commands::OnUpdateChange},
            {{command::DeletePatient, command::DeleteSelectedImages}, &Commands::OnChange, &Commands::OnUpdateChange},
            {{command::EditPatient, command::EditSelectedImages}, &Commands::OnChange, &Commands::OnUpdateChange},
            {{command::MovePatient, command::MoveSelectedImages}, &Commands::OnChange, &Commands::OnUpdateChange},
            {{command::EditLoadedImages, command::ChangeValuesOfLoadedImages},
             &Commands::OnChange,
             &Commands::OnUpdateChange},
            {command::ImportSelectedImages, &Commands::OnImport, &Commands::OnUpdateImport},
        });
    return map;
}

// Of the selected study, if a patient has several: they may tell different names of him.
DMImage* QualityControlCommands::FindImage(int level) const {
    if (level == level::Image)
        return nullptr;
    const auto elements = document.GetCurrentWorkList().GetSelectedElementsOfLevel(level);
    const auto images =
        elements.size() == 1 ? elements[0]->GetDescendants(level::Image) : std::vector<DMDicomTreeElement*>();
    if (images.empty())
        return nullptr;
    const auto selected = std::ranges::find_if(images, &DMDicomTreeElement::IsSelected);
    return dynamic_cast<DMImage*>(selected == images.end() ? images[0] : *selected);
}

QualityControlCommands::Images QualityControlCommands::GetSelectedImages() const {
    return document.GetCurrentWorkList().GetSelectedImages();
}

// Login

void QualityControlCommands::OnLogin() {
    GetQualityControlSession().Login(*document.GetArchiveLocations().GetWorkingArchiveLocation());
}

void QualityControlCommands::OnUpdateLogin(platform::CommandState& state) {
    const DMArchiveLocation* const archive = document.GetArchiveLocations().FindWorkingArchiveLocation();
    const bool isPossible = archive && !HasNoLogin(*archive);
    if (archive)
        state.text = isPossible ? "&Login to " + archive->GetName() + "..." : archive->GetName() + " allows no changes";
    state.enabled = isPossible && !GetQualityControlSession().IsLoggedIn();
}

void QualityControlCommands::OnLogout() {
    GetQualityControlSession().Logout(false);
}

void QualityControlCommands::OnUpdateLogout(platform::CommandState& state) {
    const DMQualityControlSession& session = GetQualityControlSession();
    const std::string name = session.GetLocationName();
    const DMArchiveLocation* const archive = document.GetArchiveLocations().FindArchiveLocation(name);
    const bool hasMoved = archive && !session.IsLoggedIn(*archive);
    state.text =
        name.empty() ? "Lo&gout..." : "Lo&gout from " + name + (hasMoved ? " (moved: log in again)..." : "...");
    state.enabled = session.IsLoggedIn();
}

// Changes

// Others stay loaded after the user has closed them.
QualityControlCommands::Images QualityControlCommands::GetOpenedImages(const DMImage& image) const {
    const auto* const patient = image.GetAncestor(level::Patient);
    Images images;
    for (auto* const element : document.GetDisplaySets().GetExpectedImages())
        if (auto* const opened = dynamic_cast<DMImage*>(element);
            opened && opened->IsLoaded() && opened->GetAncestor(level::Patient) == patient)
            images.push_back(opened);
    return images;
}

void QualityControlCommands::OnChange(unsigned id) {
    const ChangeCommand& command = GetChangeCommand(id);
    const DMArchiveLocation& location = *document.GetArchiveLocations().GetWorkingArchiveLocation();
    if (command.level == selectedImages) {
        const Images images = GetSelectedImages();
        if (AreMeant(images))
            Run(*MakeAction(command, location, images));
        return;
    }
    DMImage* const image = FindImage(command.level);
    if (!image)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image to QC is invalid.\n");
    if (!IsFoundOneMeant(command.level))
        return;
    if (command.level == level::Image) {
        const Images images = GetOpenedImages(*image);
        Run(*MakeAction(command, location, images));
    } else {
        Run(*MakeAction(command, location, *image, command.level));
    }
}

void QualityControlCommands::Run(DMQCAction& action) {
    PrepareChange();
    DMQualityControlWizard(action, document).Execute();
}

void QualityControlCommands::OnUpdateChange(platform::CommandState& state) {
    const ChangeCommand& command = GetChangeCommand(state.id);
    const DMQualityControlSession& session = GetQualityControlSession();
    const auto* const location = document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation();
    state.enabled = location && session.IsLoggedIn(*location) && !document.IsWorkListInUse() &&
                    (session.IsExpert() || IsForEverybody(command));
    if (state.enabled && command.level != selectedImages) {
        state.enabled = FindImage(command.level) != nullptr;
    } else if (state.enabled) {
        const Images images = GetSelectedImages();
        const bool isMove = command.change == Change::Move || command.change == Change::Values;
        state.enabled = !images.empty() && (!isMove || BelongTogether(images, level::Study));
    }
}

// Import from a medium

void QualityControlCommands::OnImport() {
    const DMArchiveLocation* const master = document.GetArchiveLocations().GetMasterArchiveLocation();
    if (!master || !GetQualityControlSession().MayImport(*master))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "User is not logged into the configured master archive.\n");
    const Images selected = GetSelectedImages();
    if (!AreMeant(selected))
        return;
    const auto observer = document.GetOperations().CreateObserver();
    observer->EnablePosting(false);
    Images images = DMLumedraWorkflow(observer).LoadImagesAndWait(
        {selected.begin(), selected.end()}, *document.GetPACSProfileManager().GetSelectedProfile());
    if (observer->IsCancelled())
        return;
    std::erase_if(images, [](DMImage* image) {
        image->ValidateDataset();
        return !image->GetDataset();
    });
    if (!WantsOthers(selected))
        return;
    if (!WantsForListedPatient(images))
        return;
    DMQCActionImport action(platform::LoadString(20086), *master, images);
    Run(action);
}

void QualityControlCommands::OnUpdateImport(platform::CommandState& state) {
    const auto* const medium = document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation();
    const auto* const master = document.GetArchiveLocations().GetMasterArchiveLocation();
    const bool isDisc = medium && medium->GetLocationType() == ArchiveLocationType::DicomDir && master;
    const bool isPossible = isDisc && GetQualityControlSession().MayImport(*master);
    state.text = isDisc && !isPossible ? "&Import Selected Images (log in first)..." : "&Import Selected Images...";
    state.enabled = isPossible && !document.IsWorkListInUse();
    if (state.enabled) {
        const Images images = GetSelectedImages();
        state.enabled = !images.empty() && BelongTogether(images, level::Patient);
    }
}
