#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"

class DMDicomConnectivityConfiguration;

// Keeps the workstation's own DICOM name and port for the whole machine. What is loaded is read-only for all but
// administrators.
class DMDicomConnectivitySetting : public DMRecordSetting {
public:
    explicit DMDicomConnectivitySetting(DMDicomConnectivityConfiguration& configuration)
        : DMRecordSetting("DicomConnectivity", false), configuration(configuration) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override;

    DMDicomConnectivityConfiguration& configuration;
};
