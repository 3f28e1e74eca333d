#include "WorklistViewer/Discs/DiscDialogs.h"

#include "Disctor/DiscWriter.h"
#include "LumedraGUI/Dialogs/Archives/DMSelectDataBaseLocationDialog.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/FrameWindow.h"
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

LeftDisc AskAboutLeftDisc(const std::string& patients, const std::string& day) {
    const std::vector<std::string> choices{"Add these images to it", "Write it as it is, and copy nothing now",
                                           "Remove it, and begin another CD"};
    DMSelectDataBaseLocationDialog dialog("Copy to CD",
                                          "A CD of " + patients + ", filled on " + day +
                                              ", still waits. It has the images as they were then.",
                                          choices, "", platform::GetWindowInUse());
    if (dialog.DoModal() != platform::IDOK)
        return LeftDisc::Keep;
    return static_cast<LeftDisc>(std::ranges::find(choices, dialog.GetChosenName()) - choices.begin());
}
