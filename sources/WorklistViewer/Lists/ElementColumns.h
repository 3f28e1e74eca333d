#pragma once

#include "DicomDataModel/DataSets/DMDicomDictionary.h"

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

class DMDicomAttribute;
class DMDicomTreeElement;

// A cell of a list of patients, studies, series or images.
struct TextStoringRvItem {
    std::optional<std::string> text;     // none: nothing is known for it
    std::optional<std::string> sortText; // what it sorts by in place of the text
    int image = -1;
    int mergedValues = 0; // behind the first one
};

// The columns of such lists, one for each attribute, and what they show of an element: its own attributes, those of the
// elements above it, and the values of all elements below it, one after the other.
class ElementColumns {
public:
    using Row = std::vector<TextStoringRvItem>; // by columns

    explicit ElementColumns(std::vector<std::uint32_t> columnTags = {});

    const std::vector<std::uint32_t>& GetTags() const { return tags; }
    int Find(std::uint32_t tag) const; // -1: there is no such column
    Row MakeRow(const DMDicomTreeElement& element) const;

private:
    TextStoringRvItem FormatCell(const DMDicomAttribute& attribute, DMValueRepresentation representation) const;
    void MergeDescendants(const DMDicomTreeElement& element, const std::vector<bool>& isTaken, Row& row) const;

    struct Column {
        int index;
        DMValueRepresentation representation;
    };
    std::vector<std::uint32_t> tags;
    std::unordered_map<std::uint32_t, Column> columns;
};
