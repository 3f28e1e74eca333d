#include "StudyDataModel/Looks/DMWindowLevel.h"

#include "LumedraInfrastructure/Values/Numbers.h"

#include <cmath>

DMWindowLevel::DMWindowLevel(double centre, double width) : mWindowWidth(width), mWindowCenter(centre) {}

void DMWindowLevel::Set(double centre, double width) {
    mWindowCenter = centre;
    mWindowWidth = width;
}

bool DMWindowLevel::IsValid(double centre, double width) {
    constexpr double limit = 1e9; // of values, on either side of 0; those of nuclear medicine reach millions
    return width == NoWindow || (width > 0 && std::abs(centre) + width / 2 <= limit);
}

std::string DMWindowLevel::FormatDescription() const {
    return "- Center: " + FormatNumber(mWindowCenter) + " \n- Width: " + FormatNumber(mWindowWidth) +
           " \n\n- Max: " + FormatNumber(mWindowCenter + mWindowWidth / 2) +
           " \n- Min: " + FormatNumber(mWindowCenter - mWindowWidth / 2);
}

bool DMWindowLevel::operator==(const DMWindowLevel& other) const {
    return mWindowCenter == other.mWindowCenter && mWindowWidth == other.mWindowWidth;
}
