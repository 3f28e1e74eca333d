#include "LumedraDataModel/Settings/Viewing/DMImageReductionSetting.h"

void DMImageReductionSetting::ExchangeMembers(DMRegistryRecord& record) {
    if (record.IsLoading()) // a value that is not stored is off
        configuration = {false, false, false, false, false, false, false, 0, 0};
    record.Exchange("ApplyReduction", configuration.applyReduction);
    record.Exchange("WindowLevel", configuration.windowLevel);
    record.Exchange("Panning", configuration.panning);
    record.Exchange("Thumbnails", configuration.thumbnails);
    record.Exchange("Navigation", configuration.navigation);
    record.Exchange("ReductionLevel1", configuration.reductionLevel1);
    record.Exchange("ReductionLevel2", configuration.reductionLevel2);
    record.Exchange("ReductionLevel1WidthHeight", configuration.reductionLevel1WidthHeight);
    record.Exchange("ReductionLevel2WidthHeight", configuration.reductionLevel2WidthHeight);
}
