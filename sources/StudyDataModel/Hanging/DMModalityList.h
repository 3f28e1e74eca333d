#pragma once

#include <string>
#include <string_view>
#include <vector>

// The modalities to which a way of viewing applies, as the attribute Modality has them: "CT", "MR".
class DMModalityList {
public:
    explicit DMModalityList(std::vector<std::string> modalities) : modalities(std::move(modalities)) {}

    const std::vector<std::string>& GetModalityList() const { return modalities; }
    void SetModalityList(std::vector<std::string> list) { modalities = std::move(list); }
    bool ContainsModality(std::string_view modality) const; // exactly

private:
    std::vector<std::string> modalities;
};
