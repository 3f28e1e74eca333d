#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"

#include <initializer_list>
#include <utility>

using Elements = std::vector<DMDicomTreeElement*>;
using Values = std::initializer_list<std::pair<std::uint32_t, const char*>>;

// A new child of the parent with these attributes.
inline DMDicomTreeElement& Add(DMDicomTreeElement& parent, Values values = {}) {
    auto child = std::make_unique<DMDicomTreeElement>(parent.GetLevel() - 1);
    for (const auto& [tag, value] : values)
        child->SetAttributeValue(tag, value);
    parent.AddChild(std::move(child));
    return *parent.GetChildren().back();
}
