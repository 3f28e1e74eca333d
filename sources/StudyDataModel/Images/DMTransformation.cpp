#include "StudyDataModel/Images/DMTransformation.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/Conversions.h"
#include "LumedraInfrastructure/Values/Numbers.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double radiansPerDegree = std::numbers::pi / 180;

bool IsMultipleOf90(float angle) {
    return angle == 0 || angle == 90 || angle == 180 || angle == 270;
}

PointF Turn(PointF point, float angle) {
    const float sine = DMTransformation::GetSine(angle);
    const float cosine = DMTransformation::GetCosine(angle);
    return {point.x * cosine - point.y * sine, point.x * sine + point.y * cosine};
}

RectF RectBetween(PointF corner, PointF opposite) {
    return {std::min(corner.x, opposite.x), std::min(corner.y, opposite.y), std::abs(opposite.x - corner.x),
            std::abs(opposite.y - corner.y)};
}

} // namespace

void DMTransformation::CheckAngle(float angle, std::source_location where) {
    if (!(angle >= 0 && angle < 360))
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid angle: " + FormatNumber(angle, 2) + "\n", where);
}

float DMTransformation::GetSine(float angle) {
    CheckAngle(angle);
    constexpr float exactSines[] = {0, 1, 0, -1};
    return IsMultipleOf90(angle) ? exactSines[static_cast<int>(angle) / 90]
                                 : static_cast<float>(std::sin(angle * radiansPerDegree));
}

float DMTransformation::GetCosine(float angle) {
    CheckAngle(angle);
    constexpr float exactCosines[] = {1, 0, -1, 0};
    return IsMultipleOf90(angle) ? exactCosines[static_cast<int>(angle) / 90]
                                 : static_cast<float>(std::cos(angle * radiansPerDegree));
}

PointF DMTransformation::ImageToDisplay(PointF point) const {
    if (mAspectRatio > 1)
        point.y *= mAspectRatio;
    else
        point.x /= mAspectRatio;
    point = Turn(point, mRotateAngle);
    if (mMirror)
        point.x = -point.x;
    return {mTranslationX + mZoomFactor * point.x, mTranslationY + mZoomFactor * point.y};
}

PointF DMTransformation::DisplayToImage(PointF point) const {
    point = {(point.x - mTranslationX) / mZoomFactor, (point.y - mTranslationY) / mZoomFactor};
    if (mMirror)
        point.x = -point.x;
    point = Turn(point, mRotateAngle == 0 ? 0 : 360 - mRotateAngle);
    if (mAspectRatio > 1)
        point.y /= mAspectRatio;
    else
        point.x *= mAspectRatio;
    return point;
}

POINT DMTransformation::ImageToDisplayPoint(POINT point) const {
    return PointFToPoint(ImageToDisplay(PointToPointF(point)));
}

POINT DMTransformation::DisplayToImagePoint(POINT point) const {
    return PointFToPoint(DisplayToImage(PointToPointF(point)));
}

RectF DMTransformation::ImageToDisplayRect(const RectF& rect) const {
    RequireRightAngle();
    return RectBetween(ImageToDisplay({rect.x, rect.y}), ImageToDisplay({rect.x + rect.width, rect.y + rect.height}));
}

RectF DMTransformation::DisplayToImageRect(const RectF& rect) const {
    RequireRightAngle();
    return RectBetween(DisplayToImage({rect.x, rect.y}), DisplayToImage({rect.x + rect.width, rect.y + rect.height}));
}

RECT DMTransformation::ImageToDisplayIntRect(const RECT& rect) const {
    return RectFToRect(ImageToDisplayRect(RectToRectF(rect)));
}

SizeF DMTransformation::ImageToDisplaySize(SizeF size) const {
    const RectF rect = ImageToDisplayRect({0, 0, size.width, size.height});
    return {rect.width, rect.height};
}

SIZE DMTransformation::ImageToDisplayIntSize(SIZE size) const {
    const SizeF mapped = ImageToDisplaySize({static_cast<float>(size.cx), static_cast<float>(size.cy)});
    const POINT rounded = PointFToPoint({mapped.width, mapped.height});
    return {rounded.x, rounded.y};
}

bool DMTransformation::IsRightAngle() const {
    return IsMultipleOf90(mRotateAngle);
}

void DMTransformation::RequireRightAngle(std::source_location where) const {
    if (!IsRightAngle())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Rotation angle is not a multiple of 90 degrees\n", where);
}

int DMTransformation::GetRotationAngle() const {
    RequireRightAngle();
    return static_cast<int>(mRotateAngle);
}

void DMTransformation::SetAngle(float angle) {
    CheckAngle(angle);
    mRotateAngle = angle;
}

void DMTransformation::SetAspectRatio(float ratio) {
    if (!(ratio > 0) || std::isinf(ratio))
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid aspect ratio.\n");
    mAspectRatio = ratio;
}

void DMTransformation::SetTranslation(PointF translation) {
    mTranslationX = translation.x;
    mTranslationY = translation.y;
}

void DMTransformation::Rotate(float angle) {
    SetTranslation(Turn(GetTranslation(), angle));
    // Turning a mirrored picture clockwise turns the picture behind the mirror the other way.
    mRotateAngle = std::fmod(mRotateAngle + (mMirror ? 360 - angle : angle), 360.0F);
}

void DMTransformation::RotateAbout(float angle, PointF centre) {
    CheckAngle(angle);
    Translate(-centre.x, -centre.y);
    Rotate(angle);
    Translate(centre.x, centre.y);
}

void DMTransformation::SetRotationAngle(float target, PointF centre) {
    float difference = target - mRotateAngle;
    if (difference < 0)
        difference += 360;
    if (mMirror)
        difference = 360 - difference;
    RotateAbout(difference == 360 ? 0 : difference, centre);
}

void DMTransformation::Translate(float dx, float dy) {
    mTranslationX += dx;
    mTranslationY += dy;
}

void DMTransformation::Mirror() {
    mTranslationX = -mTranslationX;
    mMirror = !mMirror;
}

void DMTransformation::MirrorAbout(float x) {
    Translate(-x, 0);
    Mirror();
    Translate(x, 0);
}

void DMTransformation::SetMirror(bool mirror, float x) {
    if (mirror != mMirror)
        MirrorAbout(x);
}

void DMTransformation::Scale(float factor) {
    mTranslationX *= factor;
    mTranslationY *= factor;
    mZoomFactor *= factor;
}

void DMTransformation::ScaleAbout(float factor, PointF from, PointF to) {
    Translate(-from.x, -from.y);
    Scale(factor);
    Translate(to.x, to.y);
}

void DMTransformation::SetScaleAbout(float zoom, PointF from, PointF to) {
    ScaleAbout(zoom / mZoomFactor, from, to);
    mZoomFactor = zoom; // exactly
}

void DMTransformation::Align(SizeF image, SizeF view, float horizontal, float vertical) {
    AlignHorizontally(image, view, horizontal);
    AlignVertically(image, view, vertical);
}

void DMTransformation::AlignHorizontally(SizeF image, SizeF view, float fraction) {
    const RectF shown = ImageToDisplayRect({0, 0, image.width, image.height});
    mTranslationX += (view.width - shown.width) * fraction - shown.x;
}

void DMTransformation::AlignVertically(SizeF image, SizeF view, float fraction) {
    const RectF shown = ImageToDisplayRect({0, 0, image.width, image.height});
    mTranslationY += (view.height - shown.height) * fraction - shown.y;
}
