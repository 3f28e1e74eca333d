#pragma once

#include "LumedraDataModel/Settings/DMObjectSetting.h"
#include "StudyDataModel/Hanging/DMCriterium.h"

// With its sub-criteria, and theirs.
class DMCriteriumSetting : public DMObjectWithListSetting<DMCriterium, DMCriterium, DMCriteriumSetting> {
public:
    using DMObjectWithListSetting::DMObjectWithListSetting;

private:
    void ExchangeMembers() override;
    void SplitModalities();
    void CheckCriterium();
    std::vector<DMCriterium>& GetElements() override { return object.GetSubCriteria(); }
    DMCriterium MakeElement() const override { return DMCriterium(0); }
};
