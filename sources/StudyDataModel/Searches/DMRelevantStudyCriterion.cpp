#include "StudyDataModel/Searches/DMRelevantStudyCriterion.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"

#include <algorithm>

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

} // namespace

bool DMRelevantStudyCriterion::Load(const std::string& keyPath) {
    DWORD storedTag = 0;
    if (!DMRegistryDWORD(keyPath, "Tag", storedTag, false).Read())
        return false;
    tag = storedTag;
    ignoredValues = ReadTextNames(keyPath + "\\IgnoreValues");
    equalValues.clear();
    const auto getGroupKey = [&] { return keyPath + "\\EqualValues" + std::to_string(equalValues.size() + 1); };
    while (DMRegistry(getGroupKey(), "", false).KeyExists())
        equalValues.push_back(ReadTextNames(getGroupKey()));
    return true;
}

bool DMRelevantStudyCriterion::Matches(const DMDicomTreeElement& current, const DMDicomTreeElement& candidate) const {
    if (const auto value = current.GetAttributeValue(tag, Relatives::Ancestors))
        return CompareValues(*value, ValueOf(candidate, tag));
    return MatchesSeries(current, candidate);
}

bool DMRelevantStudyCriterion::MatchesSeries(const DMDicomTreeElement& current,
                                             const DMDicomTreeElement& candidate) const {
    for (const auto& series : current.GetChildren()) {
        const auto value = series->GetAttributeValue(tag, Relatives::Ancestors);
        if (!value)
            return false;
        if (std::ranges::any_of(candidate.GetChildren(),
                                [&](const auto& other) { return CompareValues(*value, ValueOf(*other, tag)); }))
            return true;
    }
    return false;
}

bool DMRelevantStudyCriterion::CompareValues(const std::string& a, const std::string& b) const {
    const auto contains = [](const auto& values, const std::string& value) {
        return std::ranges::find(values, value) != values.end();
    };
    if (contains(ignoredValues, a) || contains(ignoredValues, b))
        return false;
    for (const auto& group : equalValues)
        if (contains(group, a) || contains(group, b))
            return contains(group, a) && contains(group, b);
    return a == b;
}
