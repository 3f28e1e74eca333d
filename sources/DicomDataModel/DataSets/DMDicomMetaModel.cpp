#include "DicomDataModel/DataSets/DMDicomMetaModel.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <dcmtk/dcmdata/dcdict.h>

namespace {

std::vector<std::uint32_t> TagsOf(const std::vector<const DMDicomTag*>& definitions) {
    std::vector<std::uint32_t> tags;
    std::ranges::transform(definitions, std::back_inserter(tags), &DMDicomTag::tag);
    return tags;
}

} // namespace

DMDicomMetaModel::DMDicomMetaModel() {
    if (!dcmDataDict.isDictionaryLoaded())
        throw DMException(DMBasicErrorCode::OBJECT_NOT_INITIALISED, "The DICOM data dictionary is not loaded.\n");
}

std::map<int, std::string> DMDicomMetaModel::GetLevelNames() const {
    std::map<int, std::string> names;
    for (const auto& [number, level] : levels)
        names.emplace(number, level.GetName());
    return names;
}

std::optional<std::string> DMDicomMetaModel::GetLevelName(int level) const {
    const auto found = levels.find(level);
    return found == levels.end() ? std::nullopt : std::optional(found->second.GetName());
}

template <class Condition>
std::vector<const DMDicomTag*> DMDicomMetaModel::Select(int wantedLevel, Condition condition) const {
    std::vector<const DMDicomTag*> selected;
    for (const auto& [number, level] : levels)
        if (wantedLevel == number || wantedLevel == level::WorkList)
            for (const auto& [tag, definition] : level.GetDefinitions())
                if (condition(*definition))
                    selected.push_back(definition);
    return selected;
}

std::vector<const DMDicomTag*> DMDicomMetaModel::GetTagDefinitions(int level) const {
    return Select(level, [](const DMDicomTag&) { return true; });
}

std::vector<const DMDicomTag*> DMDicomMetaModel::GetTagDefinitionsByKind(int level, int kind) const {
    return Select(level, [=](const DMDicomTag& definition) { return definition.kind == kind; });
}

std::vector<std::uint32_t> DMDicomMetaModel::GetTags(int level) const {
    return TagsOf(GetTagDefinitions(level));
}

std::vector<std::uint32_t> DMDicomMetaModel::GetTagsByQueryUsage(int level, int usage) const {
    return TagsOf(Select(level, [=](const DMDicomTag& definition) { return definition.queryUsage == usage; }));
}

std::vector<std::uint32_t> DMDicomMetaModel::GetDisplayTags(int level) const {
    return TagsOf(Select(level, [](const DMDicomTag& definition) { return definition.display == 1; }));
}

std::optional<int> DMDicomMetaModel::FindLevelOfTag(std::uint32_t tag) const {
    for (const auto& [number, level] : levels)
        if (level.FindTagDefinition(tag))
            return number;
    return std::nullopt;
}

const DMDicomTag* DMDicomMetaModel::FindTagDefinition(std::uint32_t tag) const {
    for (const auto& [number, level] : levels)
        if (const auto* definition = level.FindTagDefinition(tag))
            return definition;
    return nullptr;
}

std::optional<std::string> DMDicomMetaModel::GetTagName(std::uint32_t tag) const {
    const auto* definition = FindTagDefinition(tag);
    return definition ? std::optional(definition->name) : std::nullopt;
}

DMValueRepresentation DMDicomMetaModel::GetTagValueRepresentation(std::uint32_t tag) const {
    const auto* definition = FindTagDefinition(tag);
    if (!definition)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Dicom tag does not exist in metamodel");
    return definition->valueRepresentation;
}

DMDicomHierarchyLevel& DMDicomMetaModel::AddLevel(int level, std::string name, std::span<const DMDicomTag> table) {
    return levels.try_emplace(level, std::move(name), table).first->second;
}

void DMDicomMetaModel::RegisterDictionaryEntries() const {
    for (const auto* definition : GetTagDefinitions(level::WorkList))
        DMDicomDictionary::AddDicomTag(definition->tag, definition->valueRepresentation, definition->name);
}
