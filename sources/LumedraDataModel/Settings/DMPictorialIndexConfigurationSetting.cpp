#include "LumedraDataModel/Settings/DMPictorialIndexConfigurationSetting.h"

#include "StudyDataModel/DMPictorialIndexConfiguration.h"

void DMPictorialIndexConfigurationSetting::ExchangeMembers(DMRegistryRecord& record) {
    auto modalities = configuration.GetModalityList();
    record.Exchange("ModalitiesShowingAllThumbnails", modalities);
    configuration.SetModalityList(modalities);
}
