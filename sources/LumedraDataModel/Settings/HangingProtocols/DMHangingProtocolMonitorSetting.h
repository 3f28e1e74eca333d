#pragma once

#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolMonitorViewPortSetting.h"
#include "StudyDataModel/Hanging/DMHangingProtocolMonitor.h"

class DMHangingProtocolMonitorSetting
    : public DMObjectWithListSetting<DMHangingProtocolMonitor, DMHangingProtocolMonitorViewPort,
                                     DMHangingProtocolMonitorViewPortSetting> {
public:
    using DMObjectWithListSetting::DMObjectWithListSetting;

private:
    void ExchangeMembers() override;
    void FitGridToViewPorts();
    std::vector<DMHangingProtocolMonitorViewPort>& GetElements() override { return object.GetViewPorts(); }
    DMHangingProtocolMonitorViewPort MakeElement() const override { return DMHangingProtocolMonitorViewPort(); }
};
