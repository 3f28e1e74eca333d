#pragma once

#include "DicomDataModel/DataSets/DMDicomAttribute.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>

// Attributes by tag, at most one of each, in ascending order of the tags.
class DMDicomAttributesContainer {
public:
    DMDicomAttributesContainer() = default;
    DMDicomAttributesContainer(const DMDicomAttributesContainer&) = default;
    DMDicomAttributesContainer& operator=(const DMDicomAttributesContainer&) = default;
    virtual ~DMDicomAttributesContainer() = default;

    const std::map<std::uint32_t, DMDicomAttribute>& GetAttributes() const { return attributes; }
    bool HasAttribute(std::uint32_t tag) const { return attributes.contains(tag); }
    const DMDicomAttribute* FindAttribute(std::uint32_t tag) const;

    // None when the tag is absent.
    std::optional<std::string> GetAttributeDisplayValue(std::uint32_t tag) const;

    // Replaces the value of a tag that is present (true) or adds it (false).
    bool SetAttribute(const DMDicomAttribute& attribute);
    bool SetAttributeValue(std::uint32_t tag, std::string value);

    // The tag must not be present yet.
    DMDicomAttribute& AddAttribute(const DMDicomAttribute& attribute);
    void RemoveAttribute(std::uint32_t tag) { attributes.erase(tag); }
    void RemoveAllAttributes() { attributes.clear(); }

    // All display values, joined by ",".
    std::string GetValuesText() const;

    // Appends one XML element per attribute; reads them back.
    virtual void WriteXml(std::string& out) const;
    virtual void ReadXml(std::string_view text);

private:
    std::map<std::uint32_t, DMDicomAttribute> attributes;
};
