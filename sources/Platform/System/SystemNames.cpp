#include "Platform/System/SystemNames.h"

#include <QString>
#include <QSysInfo>

#include <pwd.h>
#include <unistd.h>

std::string platform::GetUserName() {
    const passwd* const user = getpwuid(geteuid());
    return user ? user->pw_name : "";
}

std::string platform::GetComputerName() {
    return QSysInfo::machineHostName().toStdString();
}
