#pragma once

#include "LumedraDataModel/Settings/DMObjectSetting.h"
#include "StudyDataModel/Looks/DMWindowLevel.h"

class DMWindowLevelSetting : public DMObjectSetting<DMWindowLevel> {
public:
    using DMObjectSetting::DMObjectSetting;

private:
    void ExchangeMembers() override;
};
