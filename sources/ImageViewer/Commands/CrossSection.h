#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

#include <memory>

class DMDisplaySet;

// Tells the localizers at which slice of a series the viewport is, also when that one cannot be shown, and goes where
// they lead.
class CrossSection : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

    void OnActivate(); // of several viewports with slices, the localizers follow this one
    void OnFrameChanged() override;
    void OnUpdate(int hint, platform::Payload* payload) override;

private:
    bool ShowsSlices() const; // and no localizer
    std::string GetSeries() const;
    void TellDisplaySet(int hint);
    void TellSlice();

    std::weak_ptr<DMDisplaySet> toldDisplaySet;
    bool isLed = false; // by a localizer, which knows where
};
