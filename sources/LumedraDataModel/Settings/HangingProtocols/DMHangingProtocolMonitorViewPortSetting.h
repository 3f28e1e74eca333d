#pragma once

#include "LumedraDataModel/Settings/DMObjectSetting.h"
#include "StudyDataModel/Hanging/DMHangingProtocolMonitorViewPort.h"

class DMHangingProtocolMonitorViewPortSetting : public DMObjectSetting<DMHangingProtocolMonitorViewPort> {
public:
    using DMObjectSetting::DMObjectSetting;

    std::unique_ptr<DMComplexSetting> CreateElementSetting(const std::string& name, DMNamedObject* element) override;

private:
    void ExchangeMembers() override;
    void ExchangeTileMatrix();
};
