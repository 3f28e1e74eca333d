#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolSetting.h"

#include "LumedraDataModel/Settings/HangingProtocols/DMCriteriumCollectionSetting.h"

std::unique_ptr<DMComplexSetting> DMHangingProtocolSetting::CreateElementSetting(const std::string& name,
                                                                                 DMNamedObject* element) {
    if (name == "mMatchingCriteria")
        return std::make_unique<DMCriteriumCollectionSetting>(name, element);
    return DMObjectWithListSetting::CreateElementSetting(name, element);
}

void DMHangingProtocolSetting::ExchangeMembers() {
    ExchangeBool(object.mbEnabled, "mbEnabled");
    ExchangeObject(&object.mMatchingCriteria, "mMatchingCriteria");
    ExchangeBool(object.mbShowReportViewer, "mbShowReportViewer");
    ExchangeInt(object.mReportViewerMonitorNumber, "mReportViewerMonitorNumber");
    ExchangeVector("mMonitorVector");
}
