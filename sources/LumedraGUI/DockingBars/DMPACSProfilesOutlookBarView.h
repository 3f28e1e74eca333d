#pragma once

#include "LumedraGUI/DockingBars/DMOutlookBarView.h"

#include <vector>

class DMPACSProfile;

// The PACS profiles in their folders. A click on one starts its query.
class DMPACSProfilesOutlookBarView : public DMOutlookBarView {
public:
    DMPACSProfilesOutlookBarView(const platform::CreateContext& context, QWidget* parent);

    void OnUpdate(View* sender, int hint, platform::Payload* payload) override;

private:
    void ShowProfiles();
    void ShowSelectedProfile();
    DMPACSProfile& GetProfile(int item) const; // of the open folder

    void ActivateItemProfile(int item);
    void EditProfile(int item);
    void OnFolderOpened(int folder);

    std::vector<std::vector<DMPACSProfile*>> profiles; // by folder, as shown
};
