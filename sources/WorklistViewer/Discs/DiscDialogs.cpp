#include "WorklistViewer/Discs/DiscDialogs.h"

#include "Disctor/DiscWriter.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"

#include <future>

using namespace std::chrono_literals;

bool Ask(const std::string& question, bool defaultIsNo) {
    return platform::ShowMessageBox({.text = question,
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Information,
                                     .defaultIsNo = defaultIsNo}) == platform::IDYES;
}

void Show(const std::string& text) {
    platform::ShowMessageBox(text, platform::MessageBoxIcon::None);
}

bool LetUserWaitFor(const std::function<std::string()>& getText,
                    const std::function<bool(const std::stop_token&)>& work) {
    std::stop_source stop;
    auto end = std::async(std::launch::async, std::cref(work), stop.get_token());
    const auto isOver = [&] {
        if (stop.stop_requested())
            StopWritingDisc(); // again and again: it may only begin now
        return end.wait_for(0s) == std::future_status::ready;
    };
    if (!platform::LetUserWait({.isOver = isOver, .getText = getText})) {
        stop.request_stop();
        if (!platform::LetUserWait({.isOver = isOver, .getText = [] { return "Stopping..."; }}))
            platform::WaitUntil(isOver);
    }
    return end.get();
}

// Beside the image of this CD may lie another patient's.
void ShowWritten(const std::string& disc) {
    const auto image = GetWrittenImage();
    Show(disc + " has been written" + (image.empty() ? "" : " to " + image.string()) + ".");
}

void ShowFailure() {
    constexpr unsigned burningFailed = 4010;
    Show(platform::LoadString(burningFailed) + ".\nIts images are kept: the next \"Copy to CD\" offers them again.");
}
