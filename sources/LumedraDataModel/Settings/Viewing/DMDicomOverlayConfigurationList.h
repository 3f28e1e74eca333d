#pragma once

#include "LumedraDataModel/Settings/DMConfigurationList.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

#include <string>
#include <vector>

class DMHangingProtocolManager;

// The texts that can be laid over images. Viewports of hanging protocols refer to them.
class DMDicomOverlayConfigurationList : public DMConfigurationList<DMDicomOverlayConfiguration> {
public:
    explicit DMDicomOverlayConfigurationList(const DMHangingProtocolManager& hangingProtocols)
        : hangingProtocols(hangingProtocols) {}

    bool LoadDicomOverlayConfigurations(); // false when there is none then
    void SaveDicomOverlayConfigurations();
    void CreateDefaultDicomOverlayConfigurations(); // and saves them

    DMDicomOverlayConfiguration* FindDicomOverlayConfiguration(std::string_view name) const {
        return FindByName(*this, name);
    }
    DMDicomOverlayConfiguration* GetFirstDicomOverlayConfiguration() const { // null when there is none
        return GetCount() > 0 ? (*this)[0] : nullptr;
    }

    void UpdateDicomOverlayConfiguration(const DMDicomOverlayConfiguration& configuration,
                                         const DMDicomOverlayConfiguration& values); // or adds it
    // Tells the user why it has to stay: it is read-only or in use. Null throws.
    bool MayRemoveDicomOverlayConfiguration(const DMDicomOverlayConfiguration* configuration) const;
    void RemoveDicomOverlayConfiguration(const DMDicomOverlayConfiguration* configuration); // if it may be
    void DeleteDicomOverlayConfiguration(std::string_view name) {
        RemoveDicomOverlayConfiguration(FindByName(*this, name));
    }
    std::vector<std::string> DescribeDicomOverlayConfigurations() const;

private:
    const DMHangingProtocolManager& hangingProtocols;
};
