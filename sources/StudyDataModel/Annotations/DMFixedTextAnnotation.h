#pragma once

#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Annotations/TextAlignment.h"

#include <cstdint>

// A text of the DICOM overlay: it keeps its place in the view, wherever the image lies.
class DMFixedTextAnnotation : public DMTextAnnotation {
public:
    // The position is a fraction of the view, 0 to 1. The tag is that of the value shown.
    DMFixedTextAnnotation(std::string text, TextAlignment textAlignment, PointF relativePosition,
                          std::uint32_t dicomTag, bool selectable)
        : DMTextAnnotation(std::move(text), {}, selectable, AnnotationType::FixedText),
          alignment(textAlignment),
          position(relativePosition),
          tag(dicomTag) {}

    TextAlignment GetAlignment() const { return alignment; }
    PointF GetRelativePosition() const { return position; }
    std::uint32_t GetTag() const { return tag; }

    void Move(int, int) override {}
    bool IsValid() const override {
        return position.x >= 0 && position.x <= 1 && position.y >= 0 && position.y <= 1 &&
               alignment >= TextAlignment::Left && alignment <= TextAlignment::Right;
    }

private:
    TextAlignment alignment;
    PointF position;
    std::uint32_t tag;
};
