#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

#include <memory>

class DMDisplaySet;

// Tells the localizers at which slice of a series the viewport is, also when that one cannot be shown, and goes where
// they lead.
class CrossSection : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

    void Lead(); // of several viewports with slices, the localizers follow the one that was used last
    void OnPress() override { Lead(); }
    void OnFrameChanged() override;
    void OnUpdate(int hint, platform::Payload* payload) override;

private:
    bool GetsCommands() const;
    bool ShowsSlices() const; // and no localizer
    std::string GetSeries() const;
    void TellDisplaySet(int hint);
    void TellSlice();

    static const CrossSection* leader; // only to be compared: it may have gone

    std::weak_ptr<DMDisplaySet> toldDisplaySet;
    bool isLed = false; // by a localizer, which knows where
};
