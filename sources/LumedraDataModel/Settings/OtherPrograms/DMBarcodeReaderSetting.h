#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMBarcodeReaderConfiguration.h"

// Keeps the use of the barcode reader for the whole machine.
class DMBarcodeReaderSetting : public DMRecordSetting {
public:
    explicit DMBarcodeReaderSetting(DMBarcodeReaderConfiguration& configuration)
        : DMRecordSetting("Barcode Reader", false), configuration(configuration) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override;

    DMBarcodeReaderConfiguration& configuration;
};
