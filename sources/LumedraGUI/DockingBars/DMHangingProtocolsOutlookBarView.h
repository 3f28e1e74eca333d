#pragma once

#include "LumedraGUI/DockingBars/DMOutlookBarView.h"

#include <string>
#include <vector>

// The hanging protocols that fit the selected series, the first twelve with their keys. A click on one shows the images
// with it.
class DMHangingProtocolsOutlookBarView : public DMOutlookBarView {
public:
    DMHangingProtocolsOutlookBarView(const platform::CreateContext& context, QWidget* parent);

    void OnUpdate(View* sender, int hint, platform::Payload* payload) override;

private:
    void ShowHangingProtocols(bool selectNew);
    void ShowNoProtocols();
    void SelectCurrentProtocol();

    void ActivateClickedProtocol(int item);
    void EditProtocol(int item);

    std::vector<std::string> names; // as shown
};
