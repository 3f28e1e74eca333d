#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"
#include "Platform/Windows/WeakPointer.h"
#include "StudyDataModel/Annotations/TextPlaces.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

class RecordCoordinates;

// The kinds of graphic objects over an image. Those below PlainEnd are plain annotations, the others measurements.
enum class AnnotationType {
    ScoutLine = 1,
    Line = 2,
    ExtendedLine = 3,
    Arrow = 4,
    ArrowHead = 5,
    Circle = 6,
    Rectangle = 7,
    Text = 8,
    FixedText = 9,
    Polygon = 10,
    OrthoTemplate = 11,
    MediaReferenceLine = 12,
    Perpendicular = 13,
    LongitudinalAxis = 14,
    Ellipse = 17,
    Parallel = 18,
    OrthoProsthesis = 19,
    Unsupported = 20,
    PlainEnd = 21,
    AngleMeasurement = 22,
    LengthMeasurement = 23,
    CurveMeasurement = 24,
    CalibrateCircleMeasurement = 25,
    CalibrateMeasurement = 26,
    RectAreaMeasurement = 27,
    CircAreaMeasurement = 28,
    CupWearMeasurement = 29,
    TotalHipMeasurement = 30,
    PerpendicularLengthMeasurement = 31,
    RatioMeasurement = 32,
    HipMeasurement = 33
};

// Which annotations an operation means: all plain ones, all measurements, or one type.
class AnnotationKind {
public:
    static constexpr AnnotationKind Plain() { return AnnotationKind(0); }
    static constexpr AnnotationKind Measurements() {
        return AnnotationKind(static_cast<int>(AnnotationType::PlainEnd));
    }
    constexpr AnnotationKind(AnnotationType type) : value(static_cast<int>(type)) {}

    bool Contains(AnnotationType type) const;

private:
    constexpr explicit AnnotationKind(int kind) : value(kind) {}
    int value;
};

// Base of everything drawn over an image: looks, selection, the points by which the user reshapes it, and hit tests.
// Coordinates are pixels of the image, neither turned nor mirrored, but stretched to squares where the image tells
// their aspect ratio. User-interface thread only.
class DMAnnotation : public platform::WeakTarget {
public:
    // A new annotation looks as the user's settings say.
    DMAnnotation(AnnotationType type, bool selectable);
    virtual ~DMAnnotation() = default;
    DMAnnotation(const DMAnnotation&) = delete;
    DMAnnotation& operator=(const DMAnnotation&) = delete;

    AnnotationType GetType() const { return type; }
    bool IsOfKind(AnnotationKind kind) const { return kind.Contains(type); }

    // Appends CR LF and the stored record. The transformation leads from image pixels to this annotation's coordinates.
    virtual void WriteRecord(std::string& text, const RecordCoordinates& coordinates) const = 0;
    virtual bool HitTest(POINT point, int tolerance) const = 0; // of its lines
    virtual bool HitTestTexts(POINT, int /*tolerance*/, const TextPlaces&) const { return false; }
    virtual void Move(int dx, int dy);
    virtual RECT GetBoundingRect() const = 0;
    // What was hit: this annotation or, in a composite, one of its parts; null when nothing was.
    virtual DMAnnotation* HitTestAnnotation(POINT point, int tolerance, const TextPlaces& texts);

    COLORREF GetColor() const { return color; }
    COLORREF SetColor(COLORREF value); // returns the previous colour
    COLORREF GetSelectedColor() const { return selectedColor; }
    COLORREF GetShownColor() const { return selected ? selectedColor : color; }
    COLORREF GetOutlineColor() const { return GetOutlineColor(color); }
    static COLORREF GetOutlineColor(COLORREF inside); // black around bright colours, light grey around dark ones
    double GetLineThickness() const { return lineThickness; }
    void SetLineThickness(double value);
    bool IsSelected() const { return selected; }
    void SetSelected(bool value);
    bool IsSelectable() const { return selectable; }
    void SetSelectable(bool value);
    bool IsOutlined() const { return outlined; }
    void SetOutlined(bool value);
    bool IsHot() const { return hot; } // the mouse is over it
    void SetHot(bool value) { hot = value; }
    bool IsAdjustable() const { return adjustable; }
    void SetAdjustable(bool value) { adjustable = value; }

    // On which frame of a multi-frame image it lies; 0: on all.
    int GetFrameNumber() const { return frameNumber; }
    void SetFrameNumber(int number) { frameNumber = number; }
    bool IsOnFrame(int number) const { return frameNumber == 0 || number == 0 || frameNumber == number; }

    // How far the drawn picture is displaced while the user drags the whole annotation.
    POINT GetTextOffset() const { return textOffset; }
    virtual void SetTextOffset(POINT offset);
    virtual void ResetTextOffset();

    void CopyAttributesTo(DMAnnotation& other) const; // its looks and the displacement
    void CopyLooksTo(DMAnnotation& other) const;

    // The points that the user drags to reshape the annotation.
    const std::vector<POINT>& GetAdjustmentPoints() const { return adjustmentPoints; }
    POINT GetAdjustmentPoint(int index) const;
    int GetAdjustmentPointCount() const { return static_cast<int>(adjustmentPoints.size()); }
    int GetCurrentAdjustmentPoint() const { return currentAdjustmentPoint; } // the one being dragged; -1: none
    std::optional<int> FindAdjustmentPointAt(POINT point) const;
    bool GrabAdjustmentPoint(POINT point);
    bool IsOnAdjustmentPoint(POINT point) const;
    bool UpdateCurrentAdjustmentPoint(POINT point); // true when another point became current
    void MoveAdjustmentPoint(POINT position) { PlaceAdjustmentPoint(currentAdjustmentPoint, position); }
    // Reshapes the annotation so that this point of it comes to the position, or as near as the shape allows. Throws
    // when it has points but not this one.
    virtual void PlaceAdjustmentPoint(int index, POINT position);
    virtual bool IsOnRotationHandle(POINT, int /*tolerance*/) const { return false; }
    virtual void RotateWithHandle(POINT) {}
    // What answers to the mouse is a fiftieth of the image in each direction but, however far that is magnified, no
    // more than 10 pixels of the screen around the point.
    static void SetAdjustmentPointSize(SIZE image, float zoom = 1);

    virtual std::function<void()> KeepShape(); // as it is now: this is what brings it back

    // The stored record that it was read from, and how it would have been written then: some look different.
    struct {
        std::string record, rewritten;
    } origin;

    virtual bool IsMovable() const { return true; }
    virtual std::string GetToolTipText() const { return {}; }

    static double Distance(POINT a, POINT b);
    static POINT Midpoint(POINT a, POINT b);
    static bool IsNearPoint(POINT a, POINT b, int tolerance);
    static bool IsNearSegment(POINT start, POINT end, POINT point, int tolerance);
    static RECT Normalize(const RECT& rect);               // left <= right, top <= bottom
    static RECT Inflate(const RECT& rect, int width);      // on every side
    static RECT Unite(const RECT& one, const RECT& other); // around both; a rectangle of zeros does not count

protected:
    virtual void Reshape() {}     // runs after the adjustment points have moved; most shapes are defined by them alone
    virtual void Recalculate() {} // runs after each change of looks; composites pass theirs on to their parts here
    void SetAdjustmentPoint(int index, POINT point); // throws when there is no such point
    void SetAdjustmentPoints(std::vector<POINT> points) { adjustmentPoints = std::move(points); }

private:
    AnnotationType type;
    COLORREF color;
    COLORREF selectedColor;
    double lineThickness;
    bool selectable;
    bool outlined;
    bool selected = false;
    bool hot = false;
    bool adjustable = true;
    int frameNumber = 0;
    POINT textOffset;
    std::vector<POINT> adjustmentPoints;
    int currentAdjustmentPoint = -1;
};
