#include "StudyDataModel/Searches/DMDicomAttributesCollection.h"

#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

DMDicomAttributesCollection::DMDicomAttributesCollection(std::string name, std::vector<DMDicomAttribute> attributes)
    : DMNamedObject(name.empty() ? platform::LoadString(text::UnspecifiedAttributes) : std::move(name)),
      attributes(std::move(attributes)) {}

std::optional<std::string> DMDicomAttributesCollection::GetAttributeDisplayValue(std::uint32_t tag) const {
    const auto found = std::ranges::find(attributes, tag, &DMDicomAttribute::GetTag);
    return found == attributes.end() ? std::nullopt : std::optional(found->GetDisplayValue());
}
