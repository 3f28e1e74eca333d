#include "LumedraDataModel/Settings/DMImageSortingDataSetting.h"

void DMImageSortingDataSetting::ExchangeMembers() {
    ExchangeInt(object.mSortDirection, "mSortDirection");
    ExchangeInt(object.mSortAttribute, "mSortAttribute");
}
