#include "DicomDataModel/DataSets/DMDicomHierarchyLevel.h"

DMDicomHierarchyLevel::DMDicomHierarchyLevel(std::string name, std::span<const DMDicomTag> table)
    : name(std::move(name)) {
    for (const auto& definition : table)
        AddTagDefinition(definition);
}

const DMDicomTag* DMDicomHierarchyLevel::FindTagDefinition(std::uint32_t tag) const {
    const auto found = definitions.find(tag);
    return found == definitions.end() ? nullptr : found->second;
}

void DMDicomHierarchyLevel::AddTagDefinition(const DMDicomTag& definition) {
    definitions.emplace(definition.tag, &definition);
}
