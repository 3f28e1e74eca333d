#pragma once

#include "StudyDataModel/Annotations/DMAnnotation.h"

// A stored record that this program cannot show. It is kept, unseen, and written back as it was.
class DMUnsupportedAnnotation : public DMAnnotation {
public:
    explicit DMUnsupportedAnnotation(std::string_view recordText)
        : DMAnnotation(AnnotationType::Unsupported, true), record(recordText) {}

    void WriteRecord(std::string& text, const RecordCoordinates&) const override { text.append("\r\n").append(record); }
    bool HitTest(POINT, int /*tolerance*/) const override { return false; }
    void Move(int, int) override {}
    RECT GetBoundingRect() const override { return {}; }

private:
    std::string record;
};
