#pragma once

#include "LumedraDataModel/Settings/HangingProtocols/DMCriteriumSetting.h"
#include "StudyDataModel/Hanging/DMCriteriumCollection.h"

class DMCriteriumCollectionSetting
    : public DMObjectWithListSetting<DMCriteriumCollection, DMCriterium, DMCriteriumSetting> {
public:
    using DMObjectWithListSetting::DMObjectWithListSetting;

private:
    void ExchangeMembers() override { ExchangeVector("mCriteriumVector"); }
    std::vector<DMCriterium>& GetElements() override { return object.GetCriteria(); }
    DMCriterium MakeElement() const override { return DMCriterium(0); }
};
