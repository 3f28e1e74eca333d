#include "LumedraDataModel/Settings/Viewing/DMPictorialIndexConfigurationSetting.h"

#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"
void DMPictorialIndexConfigurationSetting::ExchangeMembers(DMRegistryRecord& record) {
    auto modalities = configuration.GetModalityList();
    record.Exchange("ModalitiesShowingAllThumbnails", modalities);
    configuration.SetModalityList(modalities);
}
