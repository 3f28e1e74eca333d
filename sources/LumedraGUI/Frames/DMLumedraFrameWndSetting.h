#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"
#include "Platform/Windows/WindowPlacement.h"

// Keeps where a window was.
class DMLumedraFrameWndSetting : public DMRecordSetting {
public:
    DMLumedraFrameWndSetting(const std::string& window, platform::WindowPlacement& placement)
        : DMRecordSetting(window, true), placement(placement) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override {
        record.Exchange("mShowCmd", placement.showCommand);
        record.Exchange("mNormalPosition", placement.normalPosition);
    }

    platform::WindowPlacement& placement;
};
