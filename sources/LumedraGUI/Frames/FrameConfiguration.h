#pragma once

#include "Platform/Commands/CommandTarget.h"

class DMLumedraFrameWnd;
class QWidget;

// What the user configures from the menu of any window.
class FrameConfiguration : public platform::CommandTarget {
public:
    explicit FrameConfiguration(DMLumedraFrameWnd& frame) : frame(frame) {}

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnHangingProtocols();
    void OnCurrentHangingProtocol();
    void OnVirtualMonitors();
    void OnMapVirtualMonitors();
    template <void edit(QWidget* parent)>
    void Open();
    void OnPrinters();

    DMLumedraFrameWnd& frame;
};
