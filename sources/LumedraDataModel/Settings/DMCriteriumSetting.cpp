#include "LumedraDataModel/Settings/DMCriteriumSetting.h"

#include "LumedraInfrastructure/Log.h"

namespace {

// Stands for an empty value, which a stored list cannot hold.
const std::string emptyValue = "<empty>";

} // namespace

void DMCriteriumSetting::ExchangeMembers() {
    auto values = object.GetValues();
    std::ranges::replace(values, "", emptyValue);
    ExchangeStringVector(values, "mValueVector");
    std::ranges::replace(values, emptyValue, "");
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
