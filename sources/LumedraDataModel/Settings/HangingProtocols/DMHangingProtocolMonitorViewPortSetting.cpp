#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolMonitorViewPortSetting.h"

#include "LumedraDataModel/Settings/HangingProtocols/DMCriteriumCollectionSetting.h"
#include "LumedraDataModel/Settings/HangingProtocols/DMViewPortPresentationStateSetting.h"
#include "LumedraInfrastructure/Errors/Log.h"

std::unique_ptr<DMComplexSetting>
DMHangingProtocolMonitorViewPortSetting::CreateElementSetting(const std::string& name, DMNamedObject* element) {
    if (name == "mDisplayCriteria")
        return std::make_unique<DMCriteriumCollectionSetting>(name, element);
    return std::make_unique<DMViewPortPresentationStateSetting>(name, element);
}

void DMHangingProtocolMonitorViewPortSetting::ExchangeMembers() {
    ExchangeTileMatrix();
    ExchangeObject(&object.mDisplayCriteria, "mDisplayCriteria");
    ExchangeObject(&object.mViewPortPresentationState, "mViewPortPresentationState");
}

void DMHangingProtocolMonitorViewPortSetting::ExchangeTileMatrix() {
    int columns = object.tileMatrix.GetColumns();
    int rows = object.tileMatrix.GetRows();
    ExchangeInt(columns, "TileColumns");
    ExchangeInt(rows, "TileRows");
    try {
        object.tileMatrix = DMTileMatrix(rows, columns);
    } catch (const DMException& exception) {
        LogTrace(LogLevel::Error,
                 std::string(exception.what()) + "Setting tile matrix to default of 1 x 1 (not tiled).\n");
        object.tileMatrix = DMTileMatrix();
    }
}
