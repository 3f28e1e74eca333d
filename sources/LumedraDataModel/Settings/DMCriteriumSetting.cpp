#include "LumedraDataModel/Settings/DMCriteriumSetting.h"

#include "LumedraInfrastructure/Log.h"

void DMCriteriumSetting::ExchangeMembers() {
    auto values = object.GetValues();
    ExchangeStringVector(values, "mValueVector");
    object.SetValues(values);
    ExchangeVector("mSubCriteria");
    ExchangeInt(object.mOperator, "mOperator");
    ExchangeInt(object.mTag, "mTag");
    if (GetMode() == Mode::WriteToObject)
        CheckOperator();
}

void DMCriteriumSetting::CheckOperator() {
    if (object.mOperator >= CriteriumOperator::None && object.mOperator <= CriteriumOperator::ContainsNot)
        return;
    const int number = static_cast<int>(object.mOperator);
    LogTrace(LogLevel::Error, "Invalid operator of a criterium: " + std::to_string(number) + ".\n");
    object.mOperator = CriteriumOperator::None;
}
