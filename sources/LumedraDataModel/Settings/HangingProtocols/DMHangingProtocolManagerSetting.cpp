#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolManagerSetting.h"

#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMWindowLevelManagerSetting.h"
#include "LumedraInfrastructure/Settings/DMRegistryManager.h"

bool DMHangingProtocolManagerSetting::Load() {
    DMRegistryManager registry;
    for (const auto& configuration : overlayConfigurations)
        registry.RegisterObject(configuration.get());
    for (const auto& windowLevel : windowLevels.GetManagedObjects())
        registry.RegisterObject(windowLevel.get());
    registry.Load(registryKey, *this);
    return object.GetCount() > 0;
}

bool DMHangingProtocolManagerSetting::Save() {
    // A new window level or configuration has no key by which the protocols could name it until it is stored.
    return DMWindowLevelManagerSetting(windowLevels).Save() &&
           DMDicomOverlayConfigurationsSetting(overlayConfigurations).Save() &&
           DMRegistryManager().Save(registryKey, *this);
}

void DMHangingProtocolManagerSetting::ExchangeMembers() {
    ExchangeVector("mHangingProtocolVector");
    ExchangeInt(object.mSelectedHangingProtocolIndex, "mSelectedHangingProtocolIndex");
    const bool isSelected = static_cast<std::size_t>(object.mSelectedHangingProtocolIndex) < object.GetCount();
    if (GetMode() == Mode::WriteToObject && !isSelected)
        object.mSelectedHangingProtocolIndex = 0;
}

std::unique_ptr<DMComplexSetting> DMHangingProtocolManagerSetting::CreateElementSetting(const std::string& name,
                                                                                        DMNamedObject* element) {
    return std::make_unique<DMHangingProtocolSetting>(name, element);
}

DMNamedObject* DMHangingProtocolManagerSetting::GetElement(const std::string&, int index) {
    return object.GetHangingProtocol(static_cast<std::size_t>(index));
}

int DMHangingProtocolManagerSetting::GetElementCount(const std::string&) {
    return static_cast<int>(object.GetCount());
}

void DMHangingProtocolManagerSetting::SetElementCount(const std::string&, int count) {
    object.RemoveAllHangingProtocols();
    for (int index = 0; index < count; ++index)
        object.GetHangingProtocols().push_back(std::make_unique<DMHangingProtocol>());
}
