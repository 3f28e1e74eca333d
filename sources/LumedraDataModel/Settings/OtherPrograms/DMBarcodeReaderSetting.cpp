#include "LumedraDataModel/Settings/OtherPrograms/DMBarcodeReaderSetting.h"

void DMBarcodeReaderSetting::ExchangeMembers(DMRegistryRecord& record) {
    record.Exchange("Show Worklist Viewer", configuration.showWorkListViewer);
    record.Exchange("Show Relevant Studies", configuration.showRelevantStudies);
    record.Exchange("Startup Speech", configuration.startupSpeech);
    record.Exchange("Number of characters", configuration.numberOfCharacters);
    record.Exchange("DICOM Query Type", configuration.queryTag);
    record.Exchange("Barcode Use", configuration.barcodeUse, BarcodeUse::All, BarcodeUse::LastCharacters);
    record.ExchangeOptional("Query DMWLS", configuration.queryWorklistServer); // older settings lack it
}
