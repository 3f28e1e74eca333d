#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "Lumedra/DMLumedraApp.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/Searches/RunCustomQuery.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "LumedraGUI/Startup/ShowHelp.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

// The commands that concern the program as a whole.

const platform::CommandMap& DMLumedraApp::GetCommandMap() const {
    using App = DMLumedraApp;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(), {
                                            {command::ExitWithoutQuestion, &App::Exit},
                                            {command::StartLockedMode, &App::OnStartLockedMode},
                                            {command::EndLockedMode, &App::OnEndLockedMode},
                                            {command::RebuildHangingProtocolMenus, &App::OnRebuildHangingProtocolMenus},
                                            {command::RebuildPacsProfileMenus, &App::OnRebuildPacsProfileMenus},
                                            {command::CancelAllOperations, &App::OnCancelAllOperations},
                                            {command::AskCustomQuery, &App::OnAskCustomQuery},
                                            {command::SetMainWindow, &App::SetMainWindow},
                                            {command::MakeWorkListMainWindow, &App::OnMakeWorkListMainWindow},
                                            {command::RaiseWorkList, &App::OnRaiseWorkList},
                                            {command::ViewWorkList, &App::OnViewWorkList},
                                            {command::ProgressStart, &App::OnProgress},
                                            {command::ProgressStep, &App::OnProgressStep},
                                            {command::ProgressEnd, &App::OnProgress},
                                            {command::Undo, &App::OnUndo, &App::OnUpdateUndo},
                                            {command::Redo, &App::OnRedo, &App::OnUpdateRedo},
                                            {command::TypedCharacter, &App::OnTypedCharacter},
                                            {command::HelpTopics, &App::OnHelp},
                                            {command::Exit, &App::OnExit},
                                        });
    return map;
}

// The windows have not been filled when the program has started locked.
void DMLumedraApp::OnEndLockedMode() {
    viewerManager.SetLockedMode(false);
    document->UpdateAllViews(nullptr, hint::DocumentReady);
}

void DMLumedraApp::OnCancelAllOperations() {
    const bool wasSearching = !document->GetQueries().IsIdle();
    document->GetOperations().CancelAllOperations();
    OnProgress();
    if (wasSearching)
        document->GetQueries().ShowLoadedElements(level::WorkList);
}

void DMLumedraApp::OnAskCustomQuery(DMPACSProfile& profile) {
    RunCustomQuery(*document, profile, platform::GetWindowInUse());
}

void DMLumedraApp::SetMainWindow(DMLumedraFrameWnd& window) {
    platform::SetMainFrame(&window);
}

void DMLumedraApp::OnMakeWorkListMainWindow() {
    if (DMLumedraFrameWnd* const workList = viewerManager.GetMainWorklistViewer())
        SetMainWindow(*workList);
}

void DMLumedraApp::OnViewWorkList() {
    ShowMainWindow();
    document->UpdateAllViews(nullptr, hint::WorkListShown);
    if (DMWorklistViewerFrameWnd* const workList = viewerManager.GetMainWorklistViewer())
        workList->ActivateFirstListView();
}

// Undo and redo

void DMLumedraApp::OnUndo() {
    CCommandHistory::Instance().Undo();
    document->UpdateAllViews(nullptr, hint::UndoneOrRedone);
}

void DMLumedraApp::OnUpdateUndo(platform::CommandState& state) {
    state.text = platform::LoadString(text::Undo) + CCommandHistory::Instance().GetUndoText();
    state.enabled = CCommandHistory::Instance().CanUndo();
}

void DMLumedraApp::OnRedo() {
    CCommandHistory::Instance().Redo();
    document->UpdateAllViews(nullptr, hint::UndoneOrRedone);
}

void DMLumedraApp::OnUpdateRedo(platform::CommandState& state) {
    state.text = platform::LoadString(text::Redo) + CCommandHistory::Instance().GetRedoText();
    state.enabled = CCommandHistory::Instance().CanRedo();
}

void DMLumedraApp::OnHelp() {
    ShowHelp();
}

void DMLumedraApp::OnExit() {
    const bool isSure = viewerManager.IsLocked() ||
                        platform::ShowMessageBox({.text = platform::LoadString(text::ExitQuestion),
                                                  .buttons = platform::MessageBoxButtons::OkCancel,
                                                  .icon = platform::MessageBoxIcon::Question}) == platform::IDOK;
    if (isSure)
        Exit();
}
