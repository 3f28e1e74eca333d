#include "LumedraGUI/Frames/ReadingKeys.h"

#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Windows/FrameWindow.h"

#include <algorithm>

bool HandOverReadingKey(const QKeyEvent& key) {
    constexpr unsigned commands[] = {command::MarkDiagnosed, command::NextPatient, command::PreviousPatient};
    platform::FrameWindow* const frame = platform::GetMainFrame();
    const auto command = frame ? frame->GetActions().FindCommand(key) : std::nullopt;
    if (!command || std::ranges::find(commands, *command) == std::end(commands))
        return false;
    const auto execute = [frame, id = *command] { frame->GetActions().Execute(id); };
    QMetaObject::invokeMethod(frame, execute, Qt::QueuedConnection); // it may close the window that has got the key
    return true;
}
