#pragma once

#include "StudyDataModel/Annotations/AnnotationRecord.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

// A text at a point of the image: placed by the user, or the label of a measurement.
class DMTextAnnotation : public DMAnnotation {
public:
    DMTextAnnotation(std::string text, POINT position, bool selectable, AnnotationType type = AnnotationType::Text);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    const std::string& GetText() const { return text; }
    void SetText(std::string value) { text = std::move(value); }
    POINT GetPosition() const { return position; } // of the text's top left corner
    void SetPosition(POINT value) { position = value; }
    // The height is that for an image of 400 pixels. The user's font factor is applied to the font that is set.
    const LOGFONT& GetLogFont() const { return font; }
    void SetLogFont(const LOGFONT& value);

    virtual bool IsValid() const { return position.x >= 0 && position.y >= 0; }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT, int /*tolerance*/) const override { return false; }
    bool HitTestTexts(POINT point, int tolerance, const TextPlaces& texts) const override;
    void Move(int dx, int dy) override;
    std::function<void()> KeepShape() override;
    RECT GetBoundingRect() const override { return {position.x, position.y, position.x, position.y}; }

private:
    std::string text;
    POINT position;
    LOGFONT font;
    float fontScale;
};
