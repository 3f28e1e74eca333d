#pragma once

#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateDataId.h"

#include <optional>
#include <vector>

enum class OrthoArthroplastyType : int { None = 0, Hip = 1, Knee = 2 };

using DMOrthoPolygonData = std::vector<POINT>; // in hundredths of a millimetre, y downwards

// What the file of a template holds.
struct DMOrthoTemplateOutline {
    std::string templateName;
    std::vector<DMOrthoPolygonData> polygons; // the leftmost point lies at x = 0, the topmost at y = 0
    std::optional<POINT> rotationPoint;       // of the joint, in the same coordinates
};

// One component of a prosthesis, for one side and one direction of view. Installed templates are known without their
// outline; it is loaded into the copy that is laid over an image.
class DMOrthoTemplateData {
public:
    explicit DMOrthoTemplateData(DMOrthoTemplateDataId templateId, std::string name = {})
        : id(std::move(templateId)), displayName(std::move(name)) {}

    const DMOrthoTemplateDataId& GetId() const { return id; }
    const std::string& GetDisplayName() const { return displayName; } // tells it from the others of its device: a size
    OrthoArthroplastyType GetArthroplastyType() const;
    int GetComponent() const; // 1 for a cup or femur, 2 for a stem or tibia: both together make a prosthesis

    void Load(); // throws DMException and changes nothing when the file cannot be used
    const DMOrthoTemplateOutline& GetOutline() const { return outline; }

private:
    DMOrthoTemplateDataId id;
    std::string displayName;
    DMOrthoTemplateOutline outline;
};
