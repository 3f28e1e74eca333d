#pragma once

#include "LumedraGUI/DockingBars/OutlookBar.h"
#include "Platform/Windows/View.h"

class DMLumedraDoc;

// A view that shows a list of the document's in an outlook bar.
class DMOutlookBarView : public platform::View {
public:
    DMOutlookBarView(const platform::CreateContext& context, QWidget* parent);

protected:
    DMLumedraDoc& GetLumedraDocument() const; // throws when it shows none

    OutlookBar bar{this};
};
