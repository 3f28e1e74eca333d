#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolMonitorSetting.h"

#include "LumedraInfrastructure/Errors/Log.h"

void DMHangingProtocolMonitorSetting::ExchangeMembers() {
    ExchangeBool(object.mbEnabled, "mbEnabled");
    ExchangeVector("mViewPortVector");
    ExchangeBool(object.mbDisplayToolbars, "mbDisplayToolbars");
    ExchangeInt(object.mRows, "mRows");
    ExchangeInt(object.mColumns, "mColumns");
    if (GetMode() == Mode::WriteToObject)
        FitGridToViewPorts();
}

// Views ask for every viewport of the grid.
void DMHangingProtocolMonitorSetting::FitGridToViewPorts() {
    constexpr int most = DMTileMatrix::GetMaxRowsOrColumns();
    const auto isValid = [](int number) { return number >= 0 && number <= most; };
    const int count = GetElementCount({});
    if (isValid(object.mRows) && isValid(object.mColumns) && object.mRows * object.mColumns == count)
        return;
    LogTrace(LogLevel::Error, "A monitor has " + std::to_string(count) + " viewports for " +
                                  std::to_string(object.mRows) + " rows and " + std::to_string(object.mColumns) +
                                  " columns.\n");
    object.mColumns = std::clamp(object.mColumns, 1, most);
    object.mRows = std::clamp((count + object.mColumns - 1) / object.mColumns, 1, most);
    SetElementCount({}, object.mRows * object.mColumns);
}
