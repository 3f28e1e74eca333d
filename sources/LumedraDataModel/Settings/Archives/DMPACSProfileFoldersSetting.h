#pragma once

#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolder.h"
#include "LumedraInfrastructure/Settings/DMSetting.h"
#include "LumedraInfrastructure/Values/DMVectorManager.h"

// Keeps the user's folders of PACS profiles. They are loaded empty: each profile knows its folder and gets into it when
// it is loaded itself.
class DMPACSProfileFoldersSetting : public DMSetting {
public:
    using Folders = DMVectorManager<DMPACSProfileFolder>;

    explicit DMPACSProfileFoldersSetting(Folders& folders) : DMSetting("PACSProfileFolders"), folders(folders) {}

    bool Load() override; // false when there is no folder then
    [[nodiscard]] bool Save() override;

private:
    Folders& folders;
};
