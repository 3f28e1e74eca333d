#pragma once

#include "LumedraDataModel/Settings/DMObjectSetting.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"

// Keeps the user's window levels. Stored hanging protocols go on naming the same ones, whatever happens to the list.
// Made for one load or save.
class DMWindowLevelManagerSetting : public DMObjectSetting<DMWindowLevelManager> {
public:
    explicit DMWindowLevelManagerSetting(DMWindowLevelManager& manager) : DMObjectSetting({}, &manager) {}

    bool Load() override; // in place of those in the manager; false when there is none then
    [[nodiscard]] bool Save() override;

    std::unique_ptr<DMComplexSetting> CreateElementSetting(const std::string& name, DMNamedObject* element) override;
    DMNamedObject* GetElement(const std::string& vectorName, int index) override;
    int GetElementCount(const std::string& vectorName) override;
    void SetElementCount(const std::string& vectorName, int count) override;

private:
    void ExchangeMembers() override { ExchangeVector("m_vManagedObjects"); }
};
