#pragma once

#include "DicomDataModel/DataSets/DMDicomAttribute.h"
#include "LumedraInfrastructure/Values/DMNamedObject.h"

#include <optional>
#include <vector>

// A named list of attributes in an order of its own, in which a tag may occur more than once: what search filters are
// made of.
class DMDicomAttributesCollection : public DMNamedObject {
public:
    // An empty name becomes "UnspecifiedDicomAttributesCollection".
    DMDicomAttributesCollection(std::string name, std::vector<DMDicomAttribute> attributes);

    const std::vector<DMDicomAttribute>& GetAttributes() const { return attributes; }
    void SetAttributes(std::vector<DMDicomAttribute> newAttributes) { attributes = std::move(newAttributes); }

    // Of the first attribute with the tag; none when there is none.
    std::optional<std::string> GetAttributeDisplayValue(std::uint32_t tag) const;

private:
    std::vector<DMDicomAttribute> attributes;
};
