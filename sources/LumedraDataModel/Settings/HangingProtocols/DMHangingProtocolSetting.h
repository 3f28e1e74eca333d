#pragma once

#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolMonitorSetting.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"

class DMHangingProtocolSetting
    : public DMObjectWithListSetting<DMHangingProtocol, DMHangingProtocolMonitor, DMHangingProtocolMonitorSetting> {
public:
    using DMObjectWithListSetting::DMObjectWithListSetting;

    std::unique_ptr<DMComplexSetting> CreateElementSetting(const std::string& name, DMNamedObject* element) override;

private:
    void ExchangeMembers() override;
    std::vector<DMHangingProtocolMonitor>& GetElements() override { return object.GetMonitors(); }
    DMHangingProtocolMonitor MakeElement() const override { return {true, 1, 1, true}; }
};
