#include "LumedraGUI/Startup/ShowHelp.h"

#include "Platform/Dialogs/MessageBox.h"
#include "Platform/System/Process.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/WaitCursor.h"

#include <QCoreApplication>

namespace {

constexpr unsigned fileName = 5304, helpName = 5195, readerName = 5249;
constexpr unsigned notFound = 5161, accessDenied = 5310, noApplication = 5162;

platform::OpenResult OpenHelp(const std::string& file) {
    const platform::WaitCursor waiting;
    return platform::OpenDocument(QCoreApplication::applicationDirPath().toStdString() + "/" + file);
}

} // namespace

void ShowHelp() {
    using platform::FormatString, platform::OpenResult;
    const std::string file = platform::LoadString(fileName), help = platform::LoadString(helpName);
    switch (OpenHelp(file)) {
    case OpenResult::Opened:
        return;
    case OpenResult::NotFound:
        return (void)platform::ShowMessageBox(FormatString(notFound, {help, file}));
    case OpenResult::AccessDenied:
        return (void)platform::ShowMessageBox(FormatString(accessDenied, {help}));
    case OpenResult::NoApplication:
        return (void)platform::ShowMessageBox(FormatString(noApplication, {help, platform::LoadString(readerName)}));
    }
}
