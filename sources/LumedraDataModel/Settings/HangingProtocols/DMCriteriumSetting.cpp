#include "LumedraDataModel/Settings/HangingProtocols/DMCriteriumSetting.h"

#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/Log.h"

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
    if (GetMode() != Mode::WriteToObject)
        return;
    if (object.mTag == tag::Modality)
        SplitModalities();
    CheckCriterium();
}

// Earlier versions kept "CT, MR" as one value.
void DMCriteriumSetting::SplitModalities() {
    std::vector<std::string> modalities;
    for (const std::string& value : object.GetValues())
        for (std::string modality : SplitString(value, ',')) {
            std::erase(modality, ' ');
            modalities.push_back(modality);
        }
    object.SetValues(modalities);
}

// One that nobody can tell the meaning of is met by nothing.
void DMCriteriumSetting::CheckCriterium() {
    const bool isOperator =
        object.mOperator >= CriteriumOperator::None && object.mOperator <= CriteriumOperator::ContainsNot;
    const bool isTag = DMDicomDictionary::FindValueRepresentation(object.mTag).has_value();
    if (isOperator && isTag)
        return;
    LogTrace(LogLevel::Error, "Invalid criterium: operator " + std::to_string(static_cast<int>(object.mOperator)) +
                                  ", tag " + std::to_string(object.mTag) + ".\n");
    object.mOperator = CriteriumOperator::None;
}
