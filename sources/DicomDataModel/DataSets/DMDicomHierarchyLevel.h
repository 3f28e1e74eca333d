#pragma once

#include "DicomDataModel/DataSets/DMDicomTag.h"

#include <map>
#include <span>
#include <string>

// The attributes that a meta model defines at one level of the tree. The model's tables own the definitions.
class DMDicomHierarchyLevel {
public:
    // Ascending tags.
    using Definitions = std::map<std::uint32_t, const DMDicomTag*>;

    DMDicomHierarchyLevel(std::string name, std::span<const DMDicomTag> table);

    const std::string& GetName() const { return name; }

    const Definitions& GetDefinitions() const { return definitions; }
    const DMDicomTag* FindTagDefinition(std::uint32_t tag) const;
    void AddTagDefinition(const DMDicomTag& definition); // the first definition of a tag stays

private:
    std::string name;
    Definitions definitions;
};
