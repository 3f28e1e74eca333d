#pragma once

#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Images/DMVector3d.h"

#include <array>

class DMFrame;

// Tells where slices lie on a localizer: each is projected perpendicularly onto the localizer's plane.
class DMScoutLineCalculator {
public:
    // Frames that are missing or not loaded throw DMException.
    explicit DMScoutLineCalculator(const DMFrame* localizerFrame);
    // In the patient: its first pixel, the end of its first row, the far corner, the end of its first column.
    static std::array<DMVector3d, 4> FindCorners(const DMFrame* slice);
    static DMVector3d FindMiddle(const DMFrame& slice);

    bool HasPixelSpacing() const { return localizer.rowSpacing != 0 && localizer.columnSpacing != 0; }

    // The corners of the slice in pixels of the localizer, which must have a pixel spacing.
    std::array<PointF, 4> ComputeScoutLine(const DMFrame* sliceFrame) const;
    // Where the slice cuts the localizer's plane, or comes closest to it. An X-ray shadow shows all planes at once: the
    // middle of the slice stands for it there.
    std::array<PointF, 2> ComputeCut(const DMFrame* sliceFrame) const;

private:
    struct FrameGeometry {
        DMVector3d position; // of the centre of the first pixel
        DMVector3d rowDirection;
        DMVector3d columnDirection;
        int rows = 0;
        int columns = 0;
        double rowSpacing = 0; // from one row to the next, in millimetres
        double columnSpacing = 0;
    };
    static FrameGeometry ReadFrameGeometry(const DMFrame* frame);
    PointF Project(const DMVector3d& point) const;

    FrameGeometry localizer;
    bool isShadow; // of X-rays
};
