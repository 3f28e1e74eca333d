#pragma once

#include "DicomDataModel/DataSets/DMDicomAttribute.h"

#include <chrono>

// The date in an attribute, as "YYYYMMDD".
class DMDate {
public:
    explicit DMDate(const DMDicomAttribute& attribute);

    // Between 1800 and today. Only the study date may not be empty. Throws for an attribute that the workstation does
    // not know.
    bool IsValid() const;

    bool IsEarlierThan(const DMDate& other) const; // throws unless both are valid

    // Of a birth date: how old the patient was on the study date, such as "045Y". False, with an empty age, when that
    // cannot be told.
    bool ComputePatientAge(const DMDate& studyDate, DMDicomAttribute& age) const;

private:
    std::string ComputeAge(const DMDate& studyDate) const; // empty when it cannot be told

    DMDicomAttribute attribute;
    std::chrono::year_month_day date{}; // not ok unless the attribute holds eight digits that are one
};
