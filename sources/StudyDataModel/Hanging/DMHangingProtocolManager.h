#pragma once

#include "StudyDataModel/Hanging/DMHangingProtocol.h"

#include <cstdint>
#include <memory>
#include <vector>

// All hanging protocols, and which one is selected. Names are unique and compared exactly. What does not exist throws,
// unless told otherwise. A protocol keeps its address until it is removed.
class DMHangingProtocolManager : public DMNamedObject {
public:
    using HangingProtocols = std::vector<std::unique_ptr<DMHangingProtocol>>;

    DMHangingProtocolManager() = default;
    DMHangingProtocolManager(const DMHangingProtocolManager& other);
    DMHangingProtocolManager& operator=(const DMHangingProtocolManager& other);

    const HangingProtocols& GetHangingProtocols() const { return mHangingProtocolVector; }
    HangingProtocols& GetHangingProtocols() { return mHangingProtocolVector; } // for the settings; no null ones
    std::size_t GetCount() const { return mHangingProtocolVector.size(); }
    DMHangingProtocol* GetHangingProtocol(std::size_t index) const;
    DMHangingProtocol* GetHangingProtocolByName(std::string_view name) const;
    std::size_t GetHangingProtocolIndex(std::string_view name) const; // the count when there is none
    bool IsNameAvailable(std::string_view name) const { return GetHangingProtocolIndex(name) == GetCount(); }

    void AddHangingProtocol(const DMHangingProtocol& protocol); // a copy; does nothing when the name is taken
    void ReplaceHangingProtocol(std::size_t index, const DMHangingProtocol& protocol); // with its name
    void RemoveHangingProtocol(std::size_t index); // does nothing when there is none
    void RemoveAllHangingProtocols() { mHangingProtocolVector.clear(); }
    void SwapHangingProtocols(std::size_t a, std::size_t b);

    // The protocols with a viewport that is configured with this window preset or overlay configuration, one for each
    // such viewport. While there is any, the object must not be deleted.
    std::vector<const DMHangingProtocol*> FindUsers(const DMNamedObject& object) const;
    void TakeWindowOf(const DMWindowLevel& preset); // which has changed, for the viewports that use it

    // The selection is a place in the list: it stays when protocols are removed or change places.
    void SelectHangingProtocol(std::size_t index);
    std::size_t SelectHangingProtocol(std::string_view name); // nothing is selected when there is none
    DMHangingProtocol* GetSelectedHangingProtocol() const;

    std::int32_t mSelectedHangingProtocolIndex = 0;

private:
    HangingProtocols mHangingProtocolVector;
};
