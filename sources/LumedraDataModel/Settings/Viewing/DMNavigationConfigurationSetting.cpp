#include "LumedraDataModel/Settings/Viewing/DMNavigationConfigurationSetting.h"

#include "StudyDataModel/Looks/DMNavigationConfiguration.h"
void DMNavigationConfigurationSetting::ExchangeMembers(DMRegistryRecord& record) {
    auto modalities = configuration.GetModalityList();
    record.Exchange("NavigateOverAllSeriesModalities", modalities);
    configuration.SetModalityList(modalities);
    record.Exchange("ScrollingTime", configuration.scrollingTime);
}
