#include "LumedraDataModel/Settings/HangingProtocols/DMImageSortingDataSetting.h"

void DMImageSortingDataSetting::ExchangeMembers() {
    ExchangeInt(object.mSortDirection, "mSortDirection");
    ExchangeInt(object.mSortAttribute, "mSortAttribute");
}
