#pragma once

#include "Lumedra/AbsentUser.h"
#include "Lumedra/AutomationServer.h"
#include "Lumedra/BarcodeReader.h"
#include "Lumedra/DMViewerManager.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/System/SingleInstance.h"
#include "Platform/Windows/Application.h"
#include "Platform/Windows/MonitorWatch.h"

#include <chrono>
#include <memory>
#include <string>

// The program: what it starts and stops, and the commands that concern it as a whole. The end of every chain of command
// targets.
class DMLumedraApp : public platform::CommandTarget {
public:
    explicit DMLumedraApp(platform::Application& application);
    ~DMLumedraApp() override;

    // False when the program is not to go on: it runs already, the user does not accept its conditions, or something
    // has failed, which the user has then been told.
    bool InitInstance();
    int Run(); // answers the exit code
    void OnDisplayLost();

    DMLumedraDoc& GetDocument() { return *document; }
    DMViewerManager& GetViewerManager() { return viewerManager; }

private:
    bool HandOver();
    bool Start();
    void CreateMainWindow();
    bool OnSecondStart() const;
    void ShowMainWindow() const;
    void Exit(); // asks for the end of the program, which comes when nothing else is under way
    void OnMonitorsChanged();
    void OnSessionEnding(); // the same, but nobody is there to answer questions any more
    void Close();
    void SaveSettings();
    void FinishWriting(std::chrono::milliseconds limit);

    const platform::CommandMap& GetCommandMap() const override;
    void OnStartLockedMode() { viewerManager.SetLockedMode(true); }
    void OnEndLockedMode();
    void OnRebuildHangingProtocolMenus() { viewerManager.RebuildHangingProtocolMenus(); }
    void OnRebuildPacsProfileMenus() { viewerManager.RebuildPacsProfileMenus(); }
    void OnCancelAllOperations();
    void OnAskCustomQuery(DMPACSProfile& profile);
    void SetMainWindow(DMLumedraFrameWnd& window);
    void OnMakeWorkListMainWindow();
    void OnRaiseWorkList() { viewerManager.ActivateWorklistViewer(); }
    void OnViewWorkList();
    void OnProgressStep() { viewerManager.UpdateProgressSoon(); }
    void OnProgress() { viewerManager.UpdateProgress(); }
    void OnUndo();
    void OnUpdateUndo(platform::CommandState& state);
    void OnRedo();
    void OnUpdateRedo(platform::CommandState& state);
    void OnTypedCharacter(const platform::Command& command) { barcodeReader->OnBarcodeKey(command.code); }
    void OnHelp();
    void OnExit();

    platform::Application& application;
    platform::SingleInstance instance;
    std::unique_ptr<DMLumedraDoc> document;
    DMViewerManager viewerManager;
    std::unique_ptr<AutomationServer> automationServer;
    std::unique_ptr<BarcodeReader> barcodeReader;
    bool isEnding = false;
    std::unique_ptr<platform::MonitorWatch> monitorWatch;
    std::unique_ptr<AbsentUser> absentUser; // when the desktop's session ends
};
