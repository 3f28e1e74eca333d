#pragma once

#include <cstdint>
#include <string>
#include <vector>

class DMDicomTreeElement;

// The keys of the machine's settings that have this name and a number. Some numbers may have been removed.
std::vector<std::string> FindNumberedKeys(const std::string& name);

// A study of nothing but reports and the like is no earlier examination.
bool HasSupplementsOnly(const DMDicomTreeElement& study);

// Compares one attribute of a study with that of an earlier one.
class DMRelevantStudyCriterion {
public:
    bool Load(const std::string& keyPath); // from the settings of the machine

    // Attributes of the series are compared when the study has none: one equal pair suffices, but not of reports, which
    // come with studies of every kind.
    bool Matches(const DMDicomTreeElement& current, const DMDicomTreeElement& candidate) const;
    bool CompareValues(const std::string& a, const std::string& b) const;

private:
    bool MatchesSeries(const DMDicomTreeElement& current, const DMDicomTreeElement& candidate) const;

    std::uint32_t tag = 0;
    std::vector<std::string> ignoredValues;            // match nothing, not even themselves
    std::vector<std::vector<std::string>> equalValues; // groups, each of values that count as one
};
