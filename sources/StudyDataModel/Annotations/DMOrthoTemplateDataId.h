#pragma once

#include <compare>
#include <string>

enum class OrthoComponentType : int { None = 0, Cup = 1, Stem = 2, Femur = 3, Tibia = 4 };
enum class OrthoSide : int { None = 0, Left = 1, Right = 2 };
enum class OrthoImageOrientation : int { None = 0, AP = 1, Lateral = 2 };

// Tells one orthopaedic template from all others. Templates are listed in the order of their ids.
struct DMOrthoTemplateDataId {
    std::string fileName; // in the folder of the templates
    std::string deviceName;
    OrthoComponentType componentType = OrthoComponentType::None;
    OrthoSide side = OrthoSide::None;
    OrthoImageOrientation imageOrientation = OrthoImageOrientation::None;

    auto operator<=>(const DMOrthoTemplateDataId&) const = default;
};
