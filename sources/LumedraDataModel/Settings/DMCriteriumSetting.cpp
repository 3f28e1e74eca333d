#include "LumedraDataModel/Settings/DMCriteriumSetting.h"

void DMCriteriumSetting::ExchangeMembers() {
    auto values = object.GetValues();
    ExchangeStringVector(values, "mValueVector");
    object.SetValues(values);
    ExchangeVector("mSubCriteria");
    ExchangeInt(object.mOperator, "mOperator");
    ExchangeInt(object.mTag, "mTag");
}
