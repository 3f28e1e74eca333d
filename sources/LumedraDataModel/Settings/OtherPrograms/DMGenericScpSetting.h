#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"

// A program that shows volumes and gets the images by DICOM: it listens on this machine.
struct DMGenericScpConfiguration {
    std::string executable;
    std::string port;
    std::string aeTitle;
};

// Keeps it for the whole machine.
class DMGenericScpSetting : public DMRecordSetting {
public:
    explicit DMGenericScpSetting(DMGenericScpConfiguration& configuration)
        : DMRecordSetting("SCP", false), configuration(configuration) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override {
        record.ExchangeOptional("Executable", configuration.executable);
        record.ExchangeOptional("PortNumber", configuration.port);
        record.ExchangeOptional("AETitle", configuration.aeTitle);
    }

    DMGenericScpConfiguration& configuration;
};
