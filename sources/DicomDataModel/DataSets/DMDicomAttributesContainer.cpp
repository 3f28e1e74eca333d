#include "DicomDataModel/DataSets/DMDicomAttributesContainer.h"

#include "DicomDataModel/DataSets/DicomXml.h"
#include "LumedraInfrastructure/Errors/DMException.h"

const DMDicomAttribute* DMDicomAttributesContainer::FindAttribute(std::uint32_t tag) const {
    const auto found = attributes.find(tag);
    return found == attributes.end() ? nullptr : &found->second;
}

std::optional<std::string> DMDicomAttributesContainer::GetAttributeDisplayValue(std::uint32_t tag) const {
    const auto* attribute = FindAttribute(tag);
    return attribute ? std::optional(attribute->GetDisplayValue()) : std::nullopt;
}

bool DMDicomAttributesContainer::SetAttribute(const DMDicomAttribute& attribute) {
    return !attributes.insert_or_assign(attribute.GetTag(), attribute).second;
}

bool DMDicomAttributesContainer::SetAttributeValue(std::uint32_t tag, std::string value) {
    return SetAttribute(DMDicomAttribute(tag, std::move(value)));
}

DMDicomAttribute& DMDicomAttributesContainer::AddAttribute(const DMDicomAttribute& attribute) {
    const auto [place, added] = attributes.emplace(attribute.GetTag(), attribute);
    if (!added)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Attribute was already available.\n");
    return place->second;
}

std::string DMDicomAttributesContainer::GetValuesText() const {
    std::string text;
    for (const auto& [tag, attribute] : attributes) {
        if (&attribute != &attributes.begin()->second)
            text += ',';
        text += attribute.GetDisplayValue();
    }
    return text;
}

void DMDicomAttributesContainer::WriteXml(std::string& out) const {
    for (const auto& [tag, attribute] : attributes)
        AppendXmlElement(out, XmlTagName(tag), attribute.GetDisplayValue());
}

void DMDicomAttributesContainer::ReadXml(std::string_view text) {
    std::string_view name, value;
    for (std::size_t position = 0; (position = GetNextXmlElement(text, name, value, position)) != XmlNotFound;) {
        const std::uint32_t tag = ParseHexTag(name);
        if (tag != 0 && !value.empty())
            AddAttribute(DMDicomAttribute(tag, std::string(value)));
    }
}
