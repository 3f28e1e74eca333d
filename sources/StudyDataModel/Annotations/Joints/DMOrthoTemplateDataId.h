#pragma once

#include <compare>
#include <optional>
#include <string>
#include <string_view>

enum class OrthoComponentType : int { None = 0, Cup = 1, Stem = 2, Femur = 3, Tibia = 4 };
enum class OrthoSide : int { None = 0, Left = 1, Right = 2 };
enum class OrthoImageOrientation : int { None = 0, AP = 1, Lateral = 2 };

// What they are called on the screen. None throws.
std::string GetComponentTypeText(OrthoComponentType type);
std::string GetSideText(OrthoSide side);
std::string GetImageOrientationText(OrthoImageOrientation orientation);

// Tells one orthopaedic template from all others. Templates are listed in the order of their ids.
struct DMOrthoTemplateDataId {
    // From the form in which annotations store it, as "X200,c,l,a,cup52"; nothing when the text has another form.
    static std::optional<DMOrthoTemplateDataId> FromString(std::string_view text);
    std::string ToString() const; // empty for an empty id
    bool IsComplete() const {
        return componentType != OrthoComponentType::None && side != OrthoSide::None &&
               imageOrientation != OrthoImageOrientation::None;
    }
    bool IsStorable() const; // names with a comma or a quote could not be told from the rest of a record

    bool IsEmpty() const { return *this == DMOrthoTemplateDataId(); }
    std::string Describe() const; // for the user, in several lines

    auto operator<=>(const DMOrthoTemplateDataId&) const = default;

    std::string fileName; // in the folder of the templates
    std::string deviceName;
    OrthoComponentType componentType = OrthoComponentType::None;
    OrthoSide side = OrthoSide::None;
    OrthoImageOrientation imageOrientation = OrthoImageOrientation::None;
};
