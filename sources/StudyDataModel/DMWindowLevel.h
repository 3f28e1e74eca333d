#pragma once

#include "LumedraInfrastructure/DMNamedObject.h"

// A window: the interval of grey values that is shown from black to white. A width of -1 stands for "no window of its
// own": the view then takes the window of the image.
class DMWindowLevel : public DMNamedObject {
public:
    static constexpr double NoWindow = -1;

    DMWindowLevel(double centre, double width);

    double GetCenter() const { return mWindowCenter; }
    double GetWidth() const { return mWindowWidth; }
    void Set(double centre, double width);

    bool IsValid() const { return IsValid(mWindowCenter, mWindowWidth); }
    static bool IsValid(double centre, double width);

    std::string GetDescription() const override;
    std::string GetTypeName() const override;
    std::string FormatDescription() const;

    bool operator==(const DMWindowLevel& other) const; // the names do not matter

private:
    friend class DMWindowLevelSetting; // stores the members by name
    double mWindowWidth;
    double mWindowCenter;
};
