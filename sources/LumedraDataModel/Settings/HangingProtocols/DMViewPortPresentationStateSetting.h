#pragma once

#include "LumedraDataModel/Settings/DMObjectSetting.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

// Values that no viewport can have are logged and mended when they are loaded.
class DMViewPortPresentationStateSetting : public DMObjectSetting<DMViewPortPresentationState> {
public:
    using DMObjectSetting::DMObjectSetting;

    std::unique_ptr<DMComplexSetting> CreateElementSetting(const std::string& name, DMNamedObject* element) override;

private:
    void ExchangeMembers() override;
    void ExchangeZoom();
    void ExchangeGeometry();
    void ExchangeOverlays();
    template <class Target>
    Target* ExchangeTarget(Target* member, const std::string& name);
};
