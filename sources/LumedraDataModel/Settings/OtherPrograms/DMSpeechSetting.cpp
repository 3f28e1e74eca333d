#include "LumedraDataModel/Settings/OtherPrograms/DMSpeechSetting.h"

namespace {

constexpr const char* tagValue = "CUSTOM_DIAGNOSISSTATUSTAG";

// Older settings have the two halves of the tag, and these count where both forms are stored.
void LoadOlderTag(DMRegistryRecord& record, DWORD& tag) {
    constexpr const char* groupValue = "CUSTOM_DIAGNOSISSTATUSGROUP";
    constexpr const char* elementValue = "CUSTOM_DIAGNOSISSTATUSELEMENT";
    const bool isWhole = record.HasValue(groupValue) || !record.HasValue(tagValue);
    if (!isWhole || !record.HasValue(elementValue))
        return;
    DWORD group = tag::Diagnosed >> 16;
    DWORD element = 0;
    record.ExchangeOptional(groupValue, group);
    record.Exchange(elementValue, element);
    tag = group << 16 | (element & 0xFFFF);
}

} // namespace

void DMSpeechSetting::ExchangeMembers(DMRegistryRecord& record) {
    record.ExchangeOptional("TYPE", configuration.type);
    record.ExchangeOptional("BEHAVIOUR", configuration.behaviour, 0, DMSpeechConfiguration::highestBehaviour);
    record.ExchangeOptional(tagValue, configuration.diagnosedTag);
    record.ExchangeOptional("CUSTOM_DIAGNOSEDSTATUSVALUES", configuration.diagnosedValues);
    if (record.IsLoading())
        LoadOlderTag(record, configuration.diagnosedTag);
}
