#pragma once

#include "DicomDataModel/DataSets/DicomTags.h"

#include <string>
#include <vector>

// By which attribute of a study, and by which of its values, this site tells that the study is diagnosed.
class DMDiagnosedStatus {
public:
    DMDiagnosedStatus(); // as it is configured

    std::uint32_t GetTag() const { return tag; }
    bool IsDiagnosed(const std::string& value) const;

private:
    std::uint32_t tag = tag::Diagnosed;
    std::vector<std::string> values;
};
