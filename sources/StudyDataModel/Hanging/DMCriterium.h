#pragma once

#include "DicomDataModel/DataSets/DMDicomAttribute.h"
#include "LumedraInfrastructure/Values/DMNamedObject.h"
#include "StudyDataModel/Hanging/CriteriumNames.h"

#include <cstdint>
#include <string>
#include <vector>

// A condition on one attribute: its value compared with those given here. It applies only to what meets its
// sub-criteria. An index that does not exist throws.
class DMCriterium : public DMNamedObject {
public:
    explicit DMCriterium(std::uint32_t tag, const std::string& value = {}); // no operator; an empty value is none
    DMCriterium(std::uint32_t tag, CriteriumOperator criteriumOperator, std::vector<std::string> values);

    bool operator==(const DMCriterium& other) const; // the names do not matter

    const std::vector<std::string>& GetValues() const { return mValueVector; }
    void SetValues(std::vector<std::string> values) { mValueVector = std::move(values); }
    std::size_t GetValueCount() const { return mValueVector.size(); }
    const std::string& GetValue(std::size_t index) const;
    void SetValue(std::size_t index, std::string value);
    void AddValue(std::string value) { mValueVector.push_back(std::move(value)); }

    // Values may be words such as "MostRecent"; see GetRecencyCode.
    int GetValueRecencyCode(std::size_t index) const { return GetRecencyCode(GetValue(index)); }
    bool HasRecencyValue() const;

    // Letter case counts only when the comparison is to be exact.
    bool TextContainsValue(std::string_view text, bool exact) const;
    // A criterium without values holds for everything. Numeric attributes are compared as numbers, all others as
    // displayed.
    bool Matches(const DMDicomAttribute& attribute, bool exact) const;

    const std::vector<DMCriterium>& GetSubCriteria() const { return mSubCriteria; }
    std::vector<DMCriterium>& GetSubCriteria() { return mSubCriteria; }
    void SetSubCriteria(std::vector<DMCriterium> criteria) { mSubCriteria = std::move(criteria); }

    std::uint32_t mTag;
    CriteriumOperator mOperator = CriteriumOperator::None;

private:
    bool EqualsValue(std::string_view text, bool exact) const;
    bool MatchesOrder(const std::string& text) const;

    std::vector<std::string> mValueVector;
    std::vector<DMCriterium> mSubCriteria;
};
