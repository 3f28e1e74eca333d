#include "LumedraDataModel/Settings/Viewing/DMWindowLevelSetting.h"

void DMWindowLevelSetting::ExchangeMembers() {
    double centre = object.GetCenter();
    double width = object.GetWidth();
    ExchangeFloat(centre, "mWindowCenter");
    ExchangeFloat(width, "mWindowWidth");
    object.Set(centre, width);
}
