#include "StudyDataModel/Searches/DMRelevantStudyCriterion.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"
#include "Platform/Texts/TextCase.h"

#include <algorithm>
#include <set>

namespace {

// The names of a key's texts. Since no name can be empty, a blank stands for the empty value.
std::vector<std::string> ReadTextNames(const std::string& keyPath) {
    const auto& store = GetRegistryStore(platform::RegistryRoot::LocalMachine);
    const auto path = DMRegistry::defaultBasePath + keyPath;
    std::vector<std::string> names;
    for (const auto& name : store.ValueNames(path)) {
        platform::RegistryValue value;
        if (store.Read(path, name, value) != platform::ERROR_SUCCESS || value.type != platform::RegistryType::String)
            continue;
        if (!name.empty())
            names.push_back(name == " " ? "" : name);
        else if (!value.data.empty())
            names.push_back("(Default)");
    }
    return names;
}

std::string ValueOf(const DMDicomTreeElement& element, std::uint32_t tag) {
    return element.GetAttributeValue(tag, Relatives::Ancestors).value_or("");
}

// Reports, presentation states and scanned requests come with studies of every kind.
bool IsSupplement(const DMDicomTreeElement& series) {
    static const std::set<std::string> supplements{"SR", "KO", "PR", "DOC", "OT"};
    return supplements.contains(ValueOf(series, tag::Modality));
}

// Supplements and series without a value say nothing. They count only where a study has no others.
std::vector<const DMDicomTreeElement*> GetTellingSeries(const DMDicomTreeElement& study, std::uint32_t tag) {
    std::vector<const DMDicomTreeElement*> telling;
    for (const auto& series : study.GetChildren())
        telling.push_back(series.get());
    const auto tellsNothing = [tag](const auto* series) {
        return IsSupplement(*series) || series->GetAttributeValue(tag) == "";
    };
    if (!std::ranges::all_of(telling, tellsNothing))
        std::erase_if(telling, tellsNothing);
    return telling;
}

} // namespace

bool HasSupplementsOnly(const DMDicomTreeElement& study) {
    const auto& series = study.GetChildren();
    return !series.empty() && std::ranges::all_of(series, [](const auto& each) { return IsSupplement(*each); });
}

std::vector<std::string> FindNumberedKeys(const std::string& name) {
    constexpr int highestNumber = 99;
    std::vector<std::string> keys;
    for (int number = 1; number <= highestNumber; ++number)
        if (DMRegistry(name + std::to_string(number), "", false).KeyExists())
            keys.push_back(name + std::to_string(number));
    return keys;
}

bool DMRelevantStudyCriterion::Load(const std::string& keyPath) {
    DWORD storedTag = 0;
    if (!DMRegistryDWORD(keyPath, "Tag", storedTag, false).Read())
        return false;
    tag = storedTag;
    ignoredValues = ReadTextNames(keyPath + "\\IgnoreValues");
    equalValues.clear();
    for (const std::string& key : FindNumberedKeys(keyPath + "\\EqualValues"))
        equalValues.push_back(ReadTextNames(key));
    return true;
}

bool DMRelevantStudyCriterion::Matches(const DMDicomTreeElement& current, const DMDicomTreeElement& candidate) const {
    if (const auto value = current.GetAttributeValue(tag, Relatives::Ancestors))
        return CompareValues(*value, ValueOf(candidate, tag));
    return MatchesSeries(current, candidate);
}

bool DMRelevantStudyCriterion::MatchesSeries(const DMDicomTreeElement& current,
                                             const DMDicomTreeElement& candidate) const {
    const auto others = GetTellingSeries(candidate, tag);
    for (const auto* const series : GetTellingSeries(current, tag)) {
        const auto value = series->GetAttributeValue(tag, Relatives::Ancestors);
        if (!value)
            return false;
        if (std::ranges::any_of(others, [&](const auto* other) { return CompareValues(*value, ValueOf(*other, tag)); }))
            return true;
    }
    return false;
}

bool DMRelevantStudyCriterion::CompareValues(const std::string& a, const std::string& b) const {
    // Their names ignore case in the settings, too: two that differ by it alone cannot both be there.
    const auto contains = [](const auto& values, const std::string& value) {
        return std::ranges::find(values, platform::ToUpper(value), platform::ToUpper) != values.end();
    };
    if (contains(ignoredValues, a) || contains(ignoredValues, b))
        return false;
    for (const auto& group : equalValues)
        if (contains(group, a) || contains(group, b))
            return contains(group, a) && contains(group, b);
    return a == b;
}
