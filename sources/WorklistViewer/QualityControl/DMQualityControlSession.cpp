#include "WorklistViewer/QualityControl/DMQualityControlSession.h"

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlConfiguration.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/System/SystemNames.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserWait.h"
#include "WorklistViewer/QualityControl/Dialogs/DMQCLoginDialog.h"
#include "WorklistViewer/QualityControl/HasNoLogin.h"

#include <QCoreApplication>

using namespace std::chrono_literals;

namespace {

std::unique_ptr<DMQualityControlSession> session;

bool Ask(const std::string& question) {
    return platform::ShowMessageBox({.text = question, .buttons = platform::MessageBoxButtons::YesNo}) ==
           platform::IDYES;
}

// The message would take the keys of who is writing a comment, say.
void TellWhenNoDialogIsOpen(const std::string& message) {
    if (platform::IsAnyHandlerWaiting())
        QTimer::singleShot(200ms, qApp, platform::Guarded([=] { TellWhenNoDialogIsOpen(message); }));
    else
        platform::ShowMessageBox(message);
}

} // namespace

DMQualityControlSession& GetQualityControlSession() {
    if (!session)
        session = std::make_unique<DMQualityControlSession>();
    return *session;
}

void DeleteQualityControlSession() {
    session.reset();
}

DMQualityControlSession::DMQualityControlSession() {
    inactivityTimer.setSingleShot(true);
    QObject::connect(&inactivityTimer, &QTimer::timeout, platform::Guarded([this] { OnInactivityTimer(); }));
}

bool DMQualityControlSession::Login(const DMArchiveLocation& where) {
    const DMArchiveLocation asked(where); // it may be edited while the dialog is open
    std::string failure;
    do {
        DMQCLoginDialog dialog;
        if (dialog.DoModal() != platform::IDOK)
            return false;
        location.reset();
        try {
            if (Login(dialog.GetUserName(), dialog.GetPassword(), asked))
                return true;
            failure = platform::LoadString(text::AuthenticationFailed);
        } catch (const DMException& exception) {
            if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
                return false;
            LogException(LogLevel::Warn, exception);
            failure =
                "\"" + asked.GetName() + "\" could not check the login:\n" + exception.GetDescription() + "\n\nRetry?";
        }
    } while (Ask(failure));
    return false;
}

// Throws when the archive has not decided.
bool DMQualityControlSession::Login(const std::string& user, const std::string& password,
                                    const DMArchiveLocation& where) {
    if (!DMLumedraWorkflow::Authenticate(user, password, where))
        return false;
    expert = DMLumedraWorkflow::IsExpertUser(where);
    userName = user;
    location = where;
    RestartInactivityTimer();
    LogTrace(LogLevel::Audit, DMTrace(platform::FormatString(text::UserLoggedIn, {userName})));
    return true;
}

void DMQualityControlSession::Logout(bool silent) {
    StopInactivityTimer();
    if (!silent && !Ask(platform::LoadString(text::ConfirmLogout)))
        return RestartInactivityTimer();
    LogTrace(LogLevel::Audit, DMTrace(platform::FormatString(text::UserLoggedOut, {userName})));
    location.reset();
    userName.clear();
    expert = false;
}

// A location may have been edited since: then it is another archive, which has not been asked.
bool DMQualityControlSession::IsLoggedIn(const DMArchiveLocation& where) const {
    return location && location->GetName() == where.GetName() && location->IsSameArchive(where);
}

bool DMQualityControlSession::MayImport(const DMArchiveLocation& where) const {
    return IsLoggedIn(where) || HasNoLogin(where);
}

std::string DMQualityControlSession::GetUserName() const {
    return IsLoggedIn() ? userName : platform::GetUserName();
}

void DMQualityControlSession::RestartInactivityTimer() {
    if (IsLoggedIn())
        inactivityTimer.start(std::chrono::milliseconds(GetQualityControlConfiguration().inactivityDuration));
}

void DMQualityControlSession::OnInactivityTimer() {
    const auto message = platform::FormatString(text::UserLoggedOut, {userName});
    Logout(true);
    TellWhenNoDialogIsOpen(message);
}
