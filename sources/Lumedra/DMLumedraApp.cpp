#include "Lumedra/DMLumedraApp.h"

#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "ImageViewer/Tools/ViewingToolSettings.h"
#include "Integration/Dictation/Speech.h"
#include "Integration/Volumes/DMGenericSCP.h"
#include "Integration/Volumes/LentFolder.h"
#include "Lumedra/ImageCommands.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "LumedraGUI/Startup/DMLumedraDisclaimerDlg.h"
#include "LumedraGUI/Startup/DMLumedraSplashScreen.h"
#include "LumedraGUI/Startup/ProgramVersion.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Errors/MissedMessages.h"
#include "LumedraInfrastructure/Errors/SystemErrors.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/Dialog.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"
#include "Platform/Windows/WindowPlacement.h"
#include "Reporting/StoreDocument.h"
#include "WorklistViewer/QualityControl/Actions/UnfinishedChange.h"
#include "WorklistViewer/QualityControl/DMQualityControlSession.h"

#include <iostream>
#include <thread>

// The beginning and the end of the program.

using namespace std::chrono_literals;

namespace {

constexpr auto splashTime = 2500ms;
constexpr std::chrono::milliseconds timeWithoutUser = 5s; // for what archives are still to store
constexpr std::chrono::milliseconds timeToEnd = 10s;      // for a former one that has lost its user
constexpr int fatalExitCode = -666;

// What fails is told and forgotten. Only a lack of memory ends the program.
std::optional<std::string> ReportException(const std::exception& exception) {
    if (const auto* const foreseen = dynamic_cast<const DMException*>(&exception)) {
        LogException(LogLevel::Error, *foreseen);
        return foreseen->GetDescription();
    }
    if (dynamic_cast<const std::bad_alloc*>(&exception))
        return {};
    LogTrace(LogLevel::Error, std::string("A handler has failed: ") + exception.what());
    return std::string("This has failed because of an error in the program:\n\n") + exception.what();
}

void ReportFatalException(const std::string& text) {
    constexpr std::size_t longestShownText = 256;
    LogTrace(LogLevel::Error, text);
    platform::ShowMessageBox(
        platform::FormatString(text::InternalError, {"Lumedra", "Lumedra", text.substr(0, longestShownText)}),
        platform::MessageBoxIcon::Error);
}

// False when the work could not be done to its end, which then is that of the program.
bool RunOrReport(const std::string& function, const std::function<void()>& work) {
    try {
        work();
        return true;
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        ReportFatalException("Catching a DMException in " + function + " :\n" + exception.what());
    } catch (const std::exception& exception) {
        ReportFatalException("Catching a standard library exception in " + function + ".\n" + exception.what());
    } catch (...) {
        ReportFatalException("Catching an unspecified exception in " + function + ".\n");
    }
    return false;
}

bool IsStartedLocked() {
    const QStringList words = QCoreApplication::arguments().mid(1);
    return words.size() == 1 && words.front().compare("LOCKED", Qt::CaseInsensitive) == 0;
}

bool IsDisclaimerAccepted() {
    return !DMLumedraDisclaimerDlg::IsToBeShown() || DMLumedraDisclaimerDlg().DoModal() == platform::IDOK;
}

// When the display goes away, as with a remote desktop, Qt ends the program at once. Windows are of no use any more,
// but what is known can still be saved. Objects of the thread go first: all that other threads may use is still there.
struct SuddenExit {
    ~SuddenExit() {
        if (auto* const app = dynamic_cast<DMLumedraApp*>(platform::GetApplicationTarget()))
            app->OnDisplayLost();
    }
};

// Windows save their places and bars when they close, which is too late to ask the user. Only a write shows whether
// there will be room.
void CheckRoomForSettings() {
    const auto now = std::chrono::system_clock::to_time_t(std::chrono::system_clock::now());
    RequireSaved(DMEasyPersist::WriteDWORD("Session", "End", static_cast<DWORD>(now), true),
                 "Could not save the places of the windows.\n");
}

void TellUnfinished(std::string text, const std::vector<std::string>& changes) {
    if (changes.empty())
        return;
    text += "\n";
    for (const auto& change : changes)
        text += "\n" + change;
    platform::ShowMessageBox(text);
}

} // namespace

DMLumedraApp::DMLumedraApp(platform::Application& application) : application(application) {
    application.setQuitOnLastWindowClosed(false); // the exit command ends the program
    application.SetTerminationHandler([this] { OnSessionEnding(); });
    platform::SetExceptionReporter(ReportException);
    platform::SetApplicationTarget(this);
}

// Operations end before what they work on.
DMLumedraApp::~DMLumedraApp() {
    if (document)
        document->GetOperations().CancelAllOperations();
    DMDicomTasking::DestroyInstance();
    viewerManager.CloseAllViewers();
    QApplication::closeAllWindows(); // the splash screen, when the program ends as soon as it has started
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    DeleteQualityControlSession();
    DeleteSpeech();
    DeleteGenericSCP();
    document.reset();
    platform::SetApplicationTarget(nullptr);
    application.SetKeyListener({});
    application.SetTerminationHandler({});
}

bool DMLumedraApp::InitInstance() {
    if (AutomationServer::RegisterAsAsked())
        return false;
    if (!instance.IsFirst() && HandOver())
        return false;
    bool goesOn = false;
    return RunOrReport("DMLumedraApp::InitInstance(..)", [&] { goesOn = Start(); }) && goesOn;
}

// To the one that runs already. False when it has ended meanwhile, as after the loss of the display.
bool DMLumedraApp::HandOver() {
    const auto end = std::chrono::steady_clock::now() + timeToEnd;
    do {
        if (platform::SingleInstance::AskFirst()) {
            std::cerr << "Lumedra runs already. Its window has come to the front.\n";
            return true;
        }
        if (instance.IsFirst())
            return false;
        std::this_thread::sleep_for(100ms);
    } while (std::chrono::steady_clock::now() < end);
    platform::ShowMessageBox("Lumedra runs already, but does not answer. Wait a moment, or end it and start it again.");
    return true;
}

bool DMLumedraApp::Start() {
    instance.Listen([this] { return OnSecondStart(); });
    LogProcessorFaults();
    LoadFrameViewToolSettings();
    LentFolder::DeleteUnused();
    document = std::make_unique<DMLumedraDoc>();
    viewerManager.SetDocument(*document);
    automationServer = std::make_unique<AutomationServer>();
    barcodeReader = std::make_unique<BarcodeReader>(*document);
    application.SetKeyListener([this](const QKeyEvent& event) { return barcodeReader->OnKey(event); });
    AddCommandGroup(std::make_unique<ImageCommands>(*document, viewerManager));
    LogTrace(LogLevel::Audit, std::string("Lumedra (") + programVersion + ") started...");
    const bool isLocked = IsStartedLocked();
    if (!IsDisclaimerAccepted())
        return false;
    viewerManager.SetLockedMode(isLocked);
    if (!isLocked)
        DMLumedraSplashScreen::Show(splashTime);
    CreateMainWindow();
    return true;
}

void DMLumedraApp::CreateMainWindow() {
    SetMainWindow(viewerManager.CreateMainWorklistViewer());
    document->OnNewDocument();
    viewerManager.RebuildPacsProfileMenus();
    monitorWatch = std::make_unique<platform::MonitorWatch>([this] { OnMonitorsChanged(); });
    if (viewerManager.IsLocked())
        return;
    viewerManager.ActivateWorklistViewer();
    document->UpdateAllViews(nullptr, hint::DocumentReady);
    ShowDiscOfViewer(*document);
}

// False when there is no window to go on with, as at the end.
bool DMLumedraApp::OnSecondStart() const {
    if (absentUser)
        return false;
    ShowMainWindow();
    QWidget* const question = QApplication::activeModalWidget(); // perhaps of the start
    if (question)
        question->raise();
    return question || (!isEnding && viewerManager.GetMainWorklistViewer());
}

void DMLumedraApp::ShowMainWindow() const {
    QWidget* const window = viewerManager.GetMainWorklistViewer();
    if (!window || viewerManager.IsLocked())
        return;
    if (window->isMinimized())
        platform::ShowWindow(*window, platform::SW_RESTORE);
    platform::BringToFront(*window);
}

int DMLumedraApp::Run() {
    static thread_local const SuddenExit suddenExit;
    const std::string function = "DMLumedraApp::Run(..)";
    int exitCode = 0;
    const bool isDone = RunOrReport(function, [&] {
        automationServer->Serve(*document, viewerManager); // somebody may have started the program for this
        platform::PostToUserInterfaceThread([this] {
            document->GetOperations().GetAttributeWriter().GoOnWithLastSession(document->GetArchiveLocations());
            ShowMissedMessages();
            TellUnconfirmedDocuments();
            TellUnfinishedChanges();
        });
        exitCode = isEnding ? 0 : application.Run();
    });
    return RunOrReport(function, [&] { Close(); }) && isDone ? exitCode : fatalExitCode;
}

// Ends all message loops, also those of open dialogs, which count as cancelled.
void DMLumedraApp::Exit() {
    isEnding = true;
    QCoreApplication::exit();
}

void DMLumedraApp::OnMonitorsChanged() {
    document->GetSettings().FollowMonitors();
    viewerManager.FollowMonitors();
    document->UpdateAllViews(nullptr, hint::DisplaySettingsChanged);
    document->UpdateAllViews(nullptr, hint::HangingProtocolsChanged); // perhaps others can be shown
    document->UpdateTitle();
}

void DMLumedraApp::OnSessionEnding() {
    if (!absentUser)
        absentUser = std::make_unique<AbsentUser>();
    Exit();
}

void DMLumedraApp::OnDisplayLost() {
    if (!absentUser)
        absentUser = std::make_unique<AbsentUser>();
    platform::WaitWithoutDisplay();
    RunOrReport("DMLumedraApp::OnDisplayLost(..)", [this] {
        for (QWidget* const window : QApplication::topLevelWidgets())
            if (auto* const dialog = qobject_cast<platform::Dialog*>(window); dialog && dialog->isVisible())
                dialog->OnInterrupted();
        document->GetOperations().CancelAllOperations();
        SaveSettings();
        viewerManager.CloseImageViewers();
        FinishWriting(timeWithoutUser);
        platform::RunPostedWork(); // tells what archives have refused meanwhile
        viewerManager.CloseAllViewers();
    });
    DMDicomTasking::DestroyInstance();
    absentUser.reset();
}

void DMLumedraApp::Close() {
    automationServer->Refuse();
    monitorWatch.reset();
    document->GetOperations().CancelAllOperations();
    SaveSettings();                    // while the windows are there: they may save more when they close
    viewerManager.CloseImageViewers(); // which store what was changed in the images
    FinishWriting(absentUser ? timeWithoutUser : 24h);
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents); // tells what archives have refused meanwhile
    viewerManager.CloseAllViewers();
    automationServer.reset(); // whoever calls from now on starts the program anew
    document->OnCloseDocument();
}

// The archives get what they are still to store.
void DMLumedraApp::FinishWriting(std::chrono::milliseconds limit) {
    const auto [postponed, lost] = document->GetOperations().FinishWriting(limit);
    TellUnfinished("The archive has not got these changes yet. It gets them when you start Lumedra here again:",
                   postponed);
    TellUnfinished("The archive has not confirmed these changes. They are probably lost:", lost);
}

// What cannot be saved does not keep the program open, but the user is told and may make room for it.
void DMLumedraApp::SaveSettings() {
    for (int answer = platform::IDRETRY; answer == platform::IDRETRY;) {
        try {
            document->SaveSettings();
            return CheckRoomForSettings();
        } catch (const DMException& exception) {
            answer = platform::ShowMessageBox(
                {.text =
                     "Not all settings could be saved. \"Retry\" tries it again, \"Cancel\" ends the program without "
                     "them.\n\n" +
                     exception.GetDescription(),
                 .buttons = platform::MessageBoxButtons::RetryCancel});
        }
    }
}
