#pragma once

#include "StudyDataModel/Annotations/AnnotationRecord.h"

// A circle on an image, in pixels. Without a radius it is none.
struct Circle {
    static Circle Through(POINT first, POINT second, POINT third); // none when they lie on a line
    static Circle Read(const AnnotationRecord& record);
    void AppendRecord(std::string& records, char letter, const RecordCoordinates& coordinates) const;

    POINT centre;
    double radius = 0;
};
