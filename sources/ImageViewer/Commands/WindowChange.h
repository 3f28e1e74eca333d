#pragma once

#include "LumedraInfrastructure/Undo/CCommand.h"

#include <memory>
#include <vector>

class DMFrameView;

// Another window, from the mouse or from a list, in a viewport and in those linked ones that show the same kind of
// image in the same window: who compares soft tissue with bone keeps both. It is made before the windows change and
// recorded when they have, so that all are undone together.
class WindowChange : public CCommand {
public:
    WindowChange(DMFrameView& view, unsigned command);
    ~WindowChange() override;

    void Show(double centre, double width);                   // an impossible window changes nothing
    static void Record(std::unique_ptr<WindowChange> change); // unless everything is as before

    void Execute() override;
    void Unexecute() override;

private:
    class ViewportWindow;

    std::vector<std::unique_ptr<ViewportWindow>> windows;
};
