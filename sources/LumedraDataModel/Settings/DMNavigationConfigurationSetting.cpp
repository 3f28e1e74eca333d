#include "LumedraDataModel/Settings/DMNavigationConfigurationSetting.h"

#include "StudyDataModel/DMNavigationConfiguration.h"

void DMNavigationConfigurationSetting::ExchangeMembers(DMRegistryRecord& record) {
    auto modalities = configuration.GetModalityList();
    record.Exchange("NavigateOverAllSeriesModalities", modalities);
    configuration.SetModalityList(modalities);
    record.Exchange("ScrollingTime", configuration.scrollingTime);
}
