#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"

// Voxar, a program that shows volumes, gets the images as files in a folder.
struct DMVoxarConfiguration {
    std::string executable;
    std::string temporaryDirectory;
};

// Keeps it for the whole machine.
class DMVoxarSetting : public DMRecordSetting {
public:
    explicit DMVoxarSetting(DMVoxarConfiguration& configuration)
        : DMRecordSetting("Voxar", false), configuration(configuration) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override {
        record.ExchangeOptional("Executable", configuration.executable);
        record.ExchangeOptional("tempdir", configuration.temporaryDirectory);
    }

    DMVoxarConfiguration& configuration;
};
