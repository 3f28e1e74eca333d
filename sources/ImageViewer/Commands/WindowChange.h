#pragma once

#include "LumedraInfrastructure/Undo/CCommand.h"

#include <memory>
#include <vector>

class DMFrameView;
class DMWindowLevel;

// Another window, from the mouse or from a list, in a viewport and in those linked ones that have the same: who
// compares soft tissue with bone keeps both. It is made before the windows change and recorded when they have, so that
// all are undone together.
class WindowChange : public CCommand {
public:
    WindowChange(DMFrameView& view, unsigned command);
    ~WindowChange() override;

    // An impossible window changes nothing.
    void Show(const DMWindowLevel& window);
    void ShowThoseOfImages();                                 // to each its own
    static void Record(std::unique_ptr<WindowChange> change); // unless everything is as before

    void Execute() override;
    void Unexecute() override;

private:
    class ViewportWindow;

    std::vector<std::unique_ptr<ViewportWindow>> windows;
};
