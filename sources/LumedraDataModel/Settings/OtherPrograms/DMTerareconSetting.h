#pragma once

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Settings/DMRecordSetting.h"
#include "Platform/System/Types.h"

std::string GetDefaultTerareconParameters();

// The Terarecon client shows volumes that its own server has. Its parameters tell it which.
struct DMTerareconConfiguration {
    static constexpr std::size_t maximumNumberOfTags = 2;

    std::string executable;
    std::string parameters = GetDefaultTerareconParameters(); // each %s stands for the value of the next tag
    std::vector<DWORD> dicomTags = {tag::StudyInstanceUID, tag::SeriesInstanceUID};
};

// Keeps it for the whole machine.
class DMTerareconSetting : public DMRecordSetting {
public:
    explicit DMTerareconSetting(DMTerareconConfiguration& configuration)
        : DMRecordSetting("Terarecon", false), configuration(configuration) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override;

    DMTerareconConfiguration& configuration;
};
