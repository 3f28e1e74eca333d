#pragma once

#include "Platform/Drawing/Geometry.h"

#include <source_location>

// Maps image pixels to pixels of a viewport and back: the pixel aspect ratio, a rotation, a mirror of the x axis, the
// zoom and a translation, in this order. Angles are degrees, 0 <= angle < 360; y points down, so a positive angle turns
// the picture clockwise. Points map at any angle; rectangles, sizes and alignment need a multiple of 90 degrees and
// throw DMException otherwise. An operation that throws has changed nothing.
class DMTransformation {
public:
    static float GetSine(float angle);
    static float GetCosine(float angle);
    static void CheckAngle(float angle, std::source_location where = std::source_location::current());

    PointF ImageToDisplay(PointF point) const;
    POINT ImageToDisplayPoint(POINT point) const;
    RectF ImageToDisplayRect(const RectF& rect) const;
    RECT ImageToDisplayIntRect(const RECT& rect) const;
    SizeF ImageToDisplaySize(SizeF size) const;
    SIZE ImageToDisplayIntSize(SIZE size) const;
    PointF DisplayToImage(PointF point) const;
    POINT DisplayToImagePoint(POINT point) const;
    RectF DisplayToImageRect(const RectF& rect) const;

    bool IsRightAngle() const;
    int GetRotationAngle() const; // of a right angle; any other throws
    float GetAngle() const { return mRotateAngle; }
    void SetAngle(float angle); // the translation stays
    float GetAspectRatio() const { return mAspectRatio; }
    void SetAspectRatio(float ratio); // height of a pixel divided by its width
    bool IsMirrored() const { return mMirror; }
    void SetMirrorFlag(bool mirror) { mMirror = mirror; } // the translation stays
    float GetZoomFactor() const { return mZoomFactor; }
    void SetZoomFactor(float zoom) { mZoomFactor = zoom; } // the translation stays
    PointF GetTranslation() const { return {mTranslationX, mTranslationY}; }
    void SetTranslation(PointF translation);

    // These change what is displayed: they turn, mirror and scale the picture about a display point.
    void Rotate(float angle); // about the origin
    void RotateAbout(float angle, PointF centre);
    void SetRotationAngle(float target, PointF centre);
    void Translate(float dx, float dy);
    void Mirror(); // left to right about x = 0
    void MirrorAbout(float x);
    void SetMirror(bool mirror, float x);
    void Scale(float factor);
    void ScaleAbout(float factor, PointF from, PointF to); // the display point "from" ends up at "to"
    void SetScaleAbout(float zoom, PointF from, PointF to);

    // A fraction of 0 puts the image at the left or top edge of the view, 0.5 in its middle, 1 at the right or bottom.
    void Align(SizeF image, SizeF view, float horizontal, float vertical);
    void AlignHorizontally(SizeF image, SizeF view, float fraction);
    void AlignVertically(SizeF image, SizeF view, float fraction);

    bool operator==(const DMTransformation&) const = default;

private:
    void RequireRightAngle(std::source_location where = std::source_location::current()) const;

    float mAspectRatio = 1;
    float mRotateAngle = 0;
    bool mMirror = false;
    float mZoomFactor = 1;
    float mTranslationX = 0;
    float mTranslationY = 0;
};
