#include "LumedraDataModel/Settings/DMRecordSetting.h"

bool DMRecordSetting::Load() {
    return DMRegistryRecord::Load(GetName(), perUser, [this](DMRegistryRecord& record) { ExchangeMembers(record); });
}

bool DMRecordSetting::Save() {
    lastResult =
        DMRegistryRecord::Save(GetName(), perUser, [this](DMRegistryRecord& record) { ExchangeMembers(record); });
    return lastResult == platform::ERROR_SUCCESS;
}
