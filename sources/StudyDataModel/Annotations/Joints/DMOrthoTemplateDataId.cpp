#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateDataId.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <algorithm>
#include <span>

namespace {

template <class Code>
struct Term {
    Code code;
    const char* letter; // in stored annotations
    unsigned textId;    // on the screen
};

constexpr Term<OrthoComponentType> componentTypes[] = {{OrthoComponentType::Cup, "c", text::TemplateCup},
                                                       {OrthoComponentType::Stem, "s", text::TemplateStem},
                                                       {OrthoComponentType::Femur, "f", text::TemplateFemur},
                                                       {OrthoComponentType::Tibia, "t", text::TemplateTibia}};
constexpr Term<OrthoSide> sides[] = {{OrthoSide::Left, "l", text::TemplateSideLeft},
                                     {OrthoSide::Right, "r", text::TemplateSideRight}};
constexpr Term<OrthoImageOrientation> imageOrientations[] = {
    {OrthoImageOrientation::AP, "a", text::TemplateOrientationAP},
    {OrthoImageOrientation::Lateral, "l", text::TemplateOrientationLateral}};

constexpr const char* invalidComponentType = "Invalid component type\n";
constexpr const char* invalidSide = "Invalid side\n";
constexpr const char* invalidImageOrientation = "Invalid image orientation\n";

template <class Code, std::size_t count>
Code CodeOf(const Term<Code> (&terms)[count], std::string_view letter) {
    const auto term = std::ranges::find_if(terms, [&](const auto& known) { return letter == known.letter; });
    return term == std::end(terms) ? Code::None : term->code;
}

template <class Code, std::size_t count>
const Term<Code>& TermOf(const Term<Code> (&terms)[count], Code code, const DMErrorCode& error, const char* message) {
    const auto term = std::ranges::find(terms, code, &Term<Code>::code);
    if (term == std::end(terms))
        throw DMException(error, message);
    return *term;
}

} // namespace

std::string GetComponentTypeText(OrthoComponentType type) {
    return platform::LoadString(
        TermOf(componentTypes, type, DMBasicErrorCode::ARGUMENT_INVALID, invalidComponentType).textId);
}

std::string GetSideText(OrthoSide side) {
    return platform::LoadString(TermOf(sides, side, DMBasicErrorCode::ARGUMENT_INVALID, invalidSide).textId);
}

std::string GetImageOrientationText(OrthoImageOrientation orientation) {
    return platform::LoadString(
        TermOf(imageOrientations, orientation, DMBasicErrorCode::ARGUMENT_INVALID, invalidImageOrientation).textId);
}

std::optional<DMOrthoTemplateDataId> DMOrthoTemplateDataId::FromString(std::string_view text) {
    if (text.empty())
        return DMOrthoTemplateDataId();
    const auto fields = SplitString(text, ',');
    if (fields.size() != 5)
        return std::nullopt;
    DMOrthoTemplateDataId id{.fileName = fields[4],
                             .deviceName = fields[0],
                             .componentType = CodeOf(componentTypes, fields[1]),
                             .side = CodeOf(sides, fields[2]),
                             .imageOrientation = CodeOf(imageOrientations, fields[3])};
    return id.IsComplete() ? std::optional(std::move(id)) : std::nullopt;
}

std::string DMOrthoTemplateDataId::ToString() const {
    if (IsEmpty())
        return {};
    constexpr DMErrorCode error = DMBasicErrorCode::OBJECT_INVALID;
    return deviceName + "," + TermOf(componentTypes, componentType, error, invalidComponentType).letter + "," +
           TermOf(sides, side, error, invalidSide).letter + "," +
           TermOf(imageOrientations, imageOrientation, error, invalidImageOrientation).letter + "," + fileName;
}

bool DMOrthoTemplateDataId::IsStorable() const {
    return (deviceName + fileName).find_first_of(",'") == std::string::npos;
}

std::string DMOrthoTemplateDataId::Describe() const {
    return platform::FormatString(text::TemplateDescription,
                                  {deviceName, GetComponentTypeText(componentType), GetSideText(side),
                                   GetImageOrientationText(imageOrientation), fileName});
}
