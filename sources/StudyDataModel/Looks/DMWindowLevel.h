#pragma once

#include "LumedraInfrastructure/Values/DMNamedObject.h"

// A window: the interval of grey values that is shown from black to white.
class DMWindowLevel : public DMNamedObject {
public:
    static constexpr double NoWindow = -1;       // width of a viewport that takes the window of its image
    static constexpr double NoStoredWindow = -2; // width and centre of an image whose data set names no window

    DMWindowLevel(double centre, double width);

    double GetCenter() const { return mWindowCenter; }
    double GetWidth() const { return mWindowWidth; }
    void Set(double centre, double width);

    bool IsValid() const { return IsValid(mWindowCenter, mWindowWidth); }
    static bool IsValid(double centre, double width); // NoWindow is valid

    std::string GetDescription() const override { return FormatDescription(); }
    std::string FormatDescription() const;

    bool operator==(const DMWindowLevel& other) const; // the names do not matter

private:
    double mWindowWidth;
    double mWindowCenter;
};
