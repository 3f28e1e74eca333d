#include "WorklistViewer/QualityControl/DMQualityControlSession.h"

#include "LumedraDataModel/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/DMQualityControlConfiguration.h"
#include "LumedraInfrastructure/Log.h"
#include "Platform/HandlerGuard.h"
#include "Platform/MessageBox.h"
#include "Platform/StringTable.h"
#include "Platform/TextIds.h"
#include "WorklistViewer/QualityControl/DMQCLoginDialog.h"

namespace {

std::unique_ptr<DMQualityControlSession> session;

bool Ask(unsigned stringId) {
    return platform::ShowMessageBox({.text = platform::LoadString(stringId),
                                     .buttons = platform::MessageBoxButtons::YesNo}) == platform::IDYES;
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
    do {
        DMQCLoginDialog dialog;
        if (dialog.DoModal() != platform::IDOK)
            return false;
        location.reset();
        if (!DMLumedraWorkflow::Authenticate(dialog.GetUserName(), dialog.GetPassword(), asked))
            continue;
        expert = DMLumedraWorkflow::IsExpertUser(asked);
        userName = dialog.GetUserName();
        location = asked;
        RestartInactivityTimer();
        LogTrace(LogLevel::Audit, DMTrace(platform::FormatString(text::UserLoggedIn, {userName})));
        return true;
    } while (Ask(text::AuthenticationFailed));
    return false;
}

void DMQualityControlSession::Logout(bool silent) {
    StopInactivityTimer();
    if (!silent && !Ask(text::ConfirmLogout))
        return RestartInactivityTimer();
    LogTrace(LogLevel::Audit, DMTrace(platform::FormatString(text::UserLoggedOut, {userName})));
    location.reset();
    userName.clear();
    expert = false;
}

// A location may have been edited since: then it is another archive, which has not been asked.
bool DMQualityControlSession::IsLoggedIn(const DMArchiveLocation& where) const {
    return location && location->GetName() == where.GetName() &&
           location->GetConnectionString() == where.GetConnectionString() &&
           location->GetAETitle() == where.GetAETitle();
}

void DMQualityControlSession::RestartInactivityTimer() {
    if (IsLoggedIn())
        inactivityTimer.start(std::chrono::milliseconds(GetQualityControlConfiguration().inactivityDuration));
}

void DMQualityControlSession::OnInactivityTimer() {
    const auto message = platform::FormatString(text::UserLoggedOut, {userName});
    Logout(true);
    platform::ShowMessageBox(message);
}
