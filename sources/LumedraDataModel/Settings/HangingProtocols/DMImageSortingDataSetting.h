#pragma once

#include "LumedraDataModel/Settings/DMObjectSetting.h"
#include "StudyDataModel/Sorting/DMImageSortingData.h"

class DMImageSortingDataSetting : public DMObjectSetting<DMImageSortingData> {
public:
    using DMObjectSetting::DMObjectSetting;

private:
    void ExchangeMembers() override;
};
