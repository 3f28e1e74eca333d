#pragma once

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Settings/DMRecordSetting.h"
#include "Platform/System/Types.h"

// Which dictation system gets the studies, and how it knows those that have been diagnosed.
struct DMSpeechConfiguration {
    static constexpr int highestBehaviour = 4;

    std::string type = "NO_SPEECH_CONFIGURED"; // of the dictation system
    int behaviour = 0;                         // which studies are dictated together
    DWORD diagnosedTag = tag::Diagnosed;       // the attribute of a study that tells it
    std::string diagnosedValues = "Y,y";       // of this attribute, parted by commas

    bool operator==(const DMSpeechConfiguration&) const = default;
};

// Keeps it for the whole machine.
class DMSpeechSetting : public DMRecordSetting {
public:
    explicit DMSpeechSetting(DMSpeechConfiguration& configuration)
        : DMRecordSetting("SPEECH", false), configuration(configuration) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override;

    DMSpeechConfiguration& configuration;
};
