#include "StudyDataModel/Hanging/DMCriterium.h"

#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/TextCase.h"

namespace {

std::string Fold(std::string_view text, bool exact) {
    return exact ? std::string(text) : platform::ToLower(text);
}

// Some absent values come as "NULL", which is no time to be formatted.
bool IsNull(std::string_view text) {
    return platform::ToLower(text) == "null";
}

} // namespace

DMCriterium::DMCriterium(std::uint32_t tag, const std::string& value) : mTag(tag) {
    if (!value.empty())
        AddValue(value);
}

DMCriterium::DMCriterium(std::uint32_t tag, CriteriumOperator criteriumOperator, std::vector<std::string> values)
    : mTag(tag), mOperator(criteriumOperator), mValueVector(std::move(values)) {}

bool DMCriterium::operator==(const DMCriterium& other) const {
    return mTag == other.mTag && mOperator == other.mOperator && mValueVector == other.mValueVector &&
           mSubCriteria == other.mSubCriteria;
}

const std::string& DMCriterium::GetValue(std::size_t index) const {
    if (index >= mValueVector.size())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Value of criterium does not exist.\n");
    return mValueVector[index];
}

void DMCriterium::SetValue(std::size_t index, std::string value) {
    GetValue(index); // throws when there is none
    mValueVector[index] = std::move(value);
}

bool DMCriterium::HasRecencyValue() const {
    return std::ranges::any_of(mValueVector, GetRecencyCode);
}

bool DMCriterium::TextContainsValue(std::string_view text, bool exact) const {
    const std::string folded = Fold(text, exact);
    return !text.empty() && std::ranges::any_of(mValueVector, [&](const auto& value) {
        return folded.find(Fold(value, exact)) != folded.npos;
    });
}

bool DMCriterium::Matches(const DMDicomAttribute& attribute, bool exact) const {
    if (mValueVector.empty())
        return true;
    if (mOperator == CriteriumOperator::None) // perhaps its tag means nothing, too
        return false;
    const std::string value = IsNull(attribute.GetValue()) ? attribute.GetValue() : attribute.GetDisplayValue();
    switch (mOperator) {
    case CriteriumOperator::IsEqual:
        return EqualsValue(value, exact);
    case CriteriumOperator::NotEqual:
        return !EqualsValue(value, exact);
    case CriteriumOperator::Contains:
        return TextContainsValue(value, exact);
    case CriteriumOperator::ContainsNot:
        return !TextContainsValue(value, exact);
    case CriteriumOperator::GreaterThan:
    case CriteriumOperator::LessThan:
    case CriteriumOperator::GreaterOrEqual:
    case CriteriumOperator::LessOrEqual:
        return MatchesOrder(value);
    case CriteriumOperator::None:
        break;
    }
    return false;
}

bool DMCriterium::EqualsValue(std::string_view text, bool exact) const {
    const std::string folded = Fold(text, exact);
    const bool isNumeric = IsNumericRepresentation(DMDicomDictionary::GetValueRepresentation(mTag));
    return std::ranges::any_of(mValueVector, [&](const auto& value) {
        return folded == Fold(value, exact) || (isNumeric && DMDicomAttribute(mTag, folded).HasSameValue(value));
    });
}

bool DMCriterium::MatchesOrder(const std::string& text) const {
    if (text.empty())
        return false;
    const DMDicomAttribute attribute(mTag, IsNull(text) ? "0" : text);
    const bool isGreater =
        mOperator == CriteriumOperator::GreaterThan || mOperator == CriteriumOperator::GreaterOrEqual;
    const bool allowsEqual =
        mOperator == CriteriumOperator::GreaterOrEqual || mOperator == CriteriumOperator::LessOrEqual;
    return std::ranges::all_of(mValueVector,
                               [&](const auto& value) {
                                   const int comparison = attribute.Compare(value);
                                   return isGreater ? comparison > 0 : comparison < 0;
                               }) ||
           (allowsEqual && mValueVector.size() == 1 && EqualsValue(attribute.GetValue(), false));
}
