#pragma once

#include "LumedraInfrastructure/Undo/CCommand.h"

#include <memory>
#include <vector>

class DMFrameView;
class DMWindowLevel;

// Another window, from the mouse or from a list, in a viewport and in those linked ones that show the same kind of
// image in the same window: who compares soft tissue with bone keeps both. Of all but CT each may have its own. It is
// made before the windows change and recorded when they have, so that all are undone together.
class WindowChange : public CCommand {
public:
    WindowChange(DMFrameView& view, unsigned command);
    ~WindowChange() override;

    // An impossible window changes nothing.
    void Show(const DMWindowLevel& window);       // in the first viewport; those with others change in proportion
    void ShowPreset(const DMWindowLevel& preset); // the same in all radiographs, too
    void ShowThoseOfImages();                     // to each its own
    static void Record(std::unique_ptr<WindowChange> change); // unless everything is as before

    void Execute() override;
    void Unexecute() override;

private:
    class ViewportWindow;

    const bool areRelative;
    std::vector<std::unique_ptr<ViewportWindow>> windows;
};
