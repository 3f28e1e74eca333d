#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

DMHangingProtocolManager::DMHangingProtocolManager(const DMHangingProtocolManager& other) : DMNamedObject(other) {
    *this = other;
}

DMHangingProtocolManager& DMHangingProtocolManager::operator=(const DMHangingProtocolManager& other) {
    if (this == &other)
        return *this;
    DMNamedObject::operator=(other);
    mHangingProtocolVector.clear();
    for (const auto& protocol : other.mHangingProtocolVector)
        AddHangingProtocol(*protocol);
    mSelectedHangingProtocolIndex = other.mSelectedHangingProtocolIndex;
    return *this;
}

DMHangingProtocol* DMHangingProtocolManager::GetHangingProtocol(std::size_t index) const {
    if (index >= GetCount())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Hanging protocol does not exist.\n");
    return mHangingProtocolVector[index].get();
}

DMHangingProtocol* DMHangingProtocolManager::GetHangingProtocolByName(std::string_view name) const {
    return GetHangingProtocol(GetHangingProtocolIndex(name));
}

std::size_t DMHangingProtocolManager::GetHangingProtocolIndex(std::string_view name) const {
    const auto found =
        std::ranges::find_if(mHangingProtocolVector, [=](const auto& protocol) { return protocol->HasName(name); });
    return static_cast<std::size_t>(found - mHangingProtocolVector.begin());
}

void DMHangingProtocolManager::AddHangingProtocol(const DMHangingProtocol& protocol) {
    if (IsNameAvailable(protocol.GetName()))
        mHangingProtocolVector.push_back(std::make_unique<DMHangingProtocol>(protocol));
}

void DMHangingProtocolManager::ReplaceHangingProtocol(std::size_t index, const DMHangingProtocol& protocol) {
    *GetHangingProtocol(index) = protocol;
}

void DMHangingProtocolManager::RemoveHangingProtocol(std::size_t index) {
    if (index < GetCount())
        mHangingProtocolVector.erase(mHangingProtocolVector.begin() + static_cast<std::ptrdiff_t>(index));
}

void DMHangingProtocolManager::SwapHangingProtocols(std::size_t a, std::size_t b) {
    GetHangingProtocol(a); // throw when they do not exist
    GetHangingProtocol(b);
    std::swap(mHangingProtocolVector[a], mHangingProtocolVector[b]);
}

std::vector<const DMHangingProtocol*> DMHangingProtocolManager::FindUsers(const DMNamedObject& object) const {
    std::vector<const DMHangingProtocol*> users;
    for (const auto& protocol : mHangingProtocolVector)
        for (const auto& monitor : protocol->GetMonitors())
            for (const auto& viewPort : monitor.GetViewPorts()) {
                const auto& state = viewPort.mViewPortPresentationState;
                if (state.GetWindowLevelPreset() == &object || state.GetDicomOverlayConfiguration() == &object)
                    users.push_back(protocol.get());
            }
    return users;
}

void DMHangingProtocolManager::TakeWindowOf(const DMWindowLevel& preset) {
    for (const auto& protocol : mHangingProtocolVector)
        for (auto& monitor : protocol->GetMonitors())
            for (auto& viewPort : monitor.GetViewPorts())
                if (auto& state = viewPort.mViewPortPresentationState; state.GetWindowLevelPreset() == &preset)
                    state.SetWindowLevel(preset.GetCenter(), preset.GetWidth());
}

void DMHangingProtocolManager::SelectHangingProtocol(std::size_t index) {
    GetHangingProtocol(index); // throws when there is none
    mSelectedHangingProtocolIndex = static_cast<std::int32_t>(index);
}

std::size_t DMHangingProtocolManager::SelectHangingProtocol(std::string_view name) {
    const std::size_t index = GetHangingProtocolIndex(name);
    mSelectedHangingProtocolIndex = static_cast<std::int32_t>(index);
    GetHangingProtocol(index); // throws when there is none
    return index;
}

DMHangingProtocol* DMHangingProtocolManager::GetSelectedHangingProtocol() const {
    return GetHangingProtocol(static_cast<std::size_t>(mSelectedHangingProtocolIndex));
}
