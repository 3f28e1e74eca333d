#include "WorklistViewer/WorkListCommands.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraGUI/Dialogs/Reports/DMLumedraAddCommentaryDialog.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/WorkListCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/FrameWindow.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

const platform::CommandMap& WorkListCommands::GetCommandMap() const {
    using Commands = WorkListCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::ViewImages, nullptr, &Commands::OnUpdateViewImages},
            {command::ViewWorkList, nullptr, &Commands::OnUpdateViewWorkList},
            {command::Refresh, &Commands::OnRefresh},
            {command::AddComment, &Commands::OnAddComment, &Commands::OnUpdateAddComment},
            {command::DeleteFromArchive, &Commands::OnDeleteFromArchive, &Commands::OnUpdateDeleteFromArchive},
            {command::CopyToCd, &Commands::OnCopyToCd, &Commands::OnUpdateCopyToCd},
            {command::ShowMonitorInformation, &Commands::OnShowMonitorInformation},
        });
    return map;
}

// Also while the archive is asked for what has been selected, and when it could not tell all of it: the images come
// with its answer.
void WorkListCommands::OnUpdateViewImages(platform::CommandState& state) {
    const DMWorkList& workList = document.GetCurrentWorkList();
    const bool isAskedFor = !document.GetQueries().IsIdle() && !workList.GetChildren().empty();
    state.enabled = !IsDeleting() && (isAskedFor || !workList.GetSelectedStudies().empty());
}

void WorkListCommands::OnUpdateViewWorkList(platform::CommandState& state) {
    state.enabled = false; // it is here
}

void WorkListCommands::OnRefresh() {
    RefreshWorkList(document);
}

DMImage* WorkListCommands::GetSelectedImage() const {
    const auto images = document.GetCurrentWorkList().GetSelectedImageElements();
    return images.size() == 1 ? dynamic_cast<DMImage*>(images.front()) : nullptr;
}

void WorkListCommands::OnAddComment() {
    if (const DMImage* const image = GetSelectedImage())
        DMLumedraAddCommentaryDialog(document, *image, 0, platform::GetWindowInUse()).DoModal();
}

void WorkListCommands::OnUpdateAddComment(platform::CommandState& state) {
    const DMImage* const image = GetSelectedImage();
    state.enabled = image && !image->IsKeyObject() && !image->IsStructuredReport();
}

void WorkListCommands::OnCopyToCd() {
    disc.CopyToCD(document.GetCurrentWorkList(), *document.GetPACSProfileManager().GetSelectedProfile());
}

// Not before the archive has told all images of what is selected, so that the disc is whole.
void WorkListCommands::OnUpdateCopyToCd(platform::CommandState& state) {
    state.enabled =
        document.GetQueries().IsIdle() && !IsDeleting() && document.GetCurrentWorkList().HasSelectedImages();
}

void WorkListCommands::OnShowMonitorInformation() {
    DMMonitorManager::ShowMonitorInformation();
}

// Deletion

bool WorkListCommands::IsDeleting() const {
    return deletion && deletion->IsRunning();
}

void WorkListCommands::OnDeleteFromArchive() {
    constexpr unsigned question = 7009;
    if (!document.GetArchiveLocations().IsSelectedArchiveLocal())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Cannot delete from a non-local archive.\n");
    if (IsDeleting())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Still deleting images.\n");
    const bool isSure = document.GetCurrentWorkList().HasSelectedImages() &&
                        platform::ShowMessageBox({.text = platform::LoadString(question),
                                                  .buttons = platform::MessageBoxButtons::YesNo,
                                                  .icon = platform::MessageBoxIcon::Question,
                                                  .defaultIsNo = true}) == platform::IDYES;
    if (!isSure)
        return;
    deletion = document.GetOperations().CreateObserver();
    DMLumedraWorkflow(deletion).DeleteImages(document.GetCurrentWorkList().GetSelectedImageElements(),
                                             *document.GetPACSProfileManager().GetSelectedProfile(), true);
}

void WorkListCommands::OnUpdateDeleteFromArchive(platform::CommandState& state) {
    state.enabled = document.GetArchiveLocations().IsSelectedArchiveLocal() && !IsDeleting() &&
                    document.GetCurrentWorkList().HasSelectedImages();
}
