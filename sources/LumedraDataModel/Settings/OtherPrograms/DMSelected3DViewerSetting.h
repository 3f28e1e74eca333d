#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"

// Keeps for the whole machine by which program volumes are shown: its name in the list of these programs.
class DMSelected3DViewerSetting : public DMRecordSetting {
public:
    explicit DMSelected3DViewerSetting(std::string& viewer)
        : DMRecordSetting("Selected 3D Viewer", false), viewer(viewer) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override { record.Exchange("Selected 3D Viewer", viewer); }

    std::string& viewer;
};
