#pragma once

class DMImage;
class DMPresentationState;

// How a frame is turned for display: by 0, 90, 180 or 270 degrees, and mirrored or not. Images keep it as a code of
// 0 to 7 in a private attribute.
class DMImageTransformation {
public:
    DMImageTransformation() = default;
    DMImageTransformation(int angle, bool flip) : mAngle(angle), mFlip(flip) {}
    explicit DMImageTransformation(const DMImage* image);             // as stored in the image; null: not turned
    explicit DMImageTransformation(const DMPresentationState* state); // null: not turned

    int GetAngle() const { return mAngle; }
    bool IsFlipped() const { return mFlip; }
    bool ExchangesSides() const { return (mAngle >= 180) != mFlip; } // what was on the left is on the right
    void Set(int angle, bool flip);

    int GetOrientationCode() const;
    void SetFromOrientationCode(int code); // an unknown code means not turned

    bool operator==(const DMImageTransformation& other) const {
        return GetOrientationCode() == other.GetOrientationCode();
    }

private:
    int mAngle = 0;
    bool mFlip = false;
};
