#pragma once

#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"
#include "LumedraInfrastructure/Settings/DMSetting.h"

// Base of the settings that keep one object in one key of the registry. Made for one load or save of the object.
class DMRecordSetting : public DMSetting {
public:
    // The object takes what is stored. False when nothing is, or not all of it.
    bool Load() override;
    // Whole or not at all. Settings of the machine are refused to all but administrators.
    [[nodiscard]] bool Save() override;
    int GetLastResult() const { return lastResult; } // why Save failed: platform::ERROR_ACCESS_DENIED and others

protected:
    DMRecordSetting(std::string key, bool perUser) : DMSetting(std::move(key)), perUser(perUser) {}

    // Names the values of the object. For loading it is called only when there is something to load.
    virtual void ExchangeMembers(DMRegistryRecord& record) = 0;

private:
    const bool perUser;
    int lastResult = platform::ERROR_SUCCESS;
};
