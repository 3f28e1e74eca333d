#pragma once

#include "DicomDataModel/DataSets/DMDicomHierarchyLevel.h"

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Which attributes the workstation knows at each level of the tree, and what it does with them. A concrete model builds
// its levels in its constructor and is only read afterwards, from any thread.
//
// A level of 6 asks for all levels; lists begin with the lowest level and give the tags of each in ascending order.
// A level that the model lacks has nothing.
class DMDicomMetaModel {
public:
    DMDicomMetaModel();
    virtual ~DMDicomMetaModel() = default;
    DMDicomMetaModel(const DMDicomMetaModel&) = delete;
    DMDicomMetaModel& operator=(const DMDicomMetaModel&) = delete;

    std::map<int, std::string> GetLevelNames() const;
    std::optional<std::string> GetLevelName(int level) const;

    std::vector<std::uint32_t> GetTags(int level) const;
    std::vector<std::uint32_t> GetDisplayTags(int level) const;
    std::vector<std::uint32_t> GetTagsByQueryUsage(int level, int usage) const;
    std::vector<const DMDicomTag*> GetTagDefinitions(int level) const;
    std::vector<const DMDicomTag*> GetTagDefinitionsByKind(int level, int kind) const;

    // The lowest level that knows the tag, or the name, decides.
    std::optional<int> FindLevelOfTag(std::uint32_t tag) const;
    const DMDicomTag* FindTagDefinition(std::uint32_t tag) const;
    std::optional<std::string> GetTagName(std::uint32_t tag) const;
    DMValueRepresentation GetTagValueRepresentation(std::uint32_t tag) const; // throws for a tag the model lacks

protected:
    // The level that is there already stays when the model has its number. The table must outlive the model.
    DMDicomHierarchyLevel& AddLevel(int level, std::string name, std::span<const DMDicomTag> table);
    // Makes all tags of the model known to the data dictionary.
    void RegisterDictionaryEntries() const;

private:
    template <class Condition>
    std::vector<const DMDicomTag*> Select(int wantedLevel, Condition condition) const;

    std::map<int, DMDicomHierarchyLevel> levels;
};
