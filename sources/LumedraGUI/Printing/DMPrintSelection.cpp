#include "LumedraGUI/Printing/DMPrintSelection.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Images/DMFrame.h"

#include <algorithm>

void DMPrintSelection::Add(const Item& item) {
    if (items.empty())
        box = item.area;
    box = {std::min(box.left, item.area.left), std::min(box.top, item.area.top), std::max(box.right, item.area.right),
           std::max(box.bottom, item.area.bottom)};
    items.push_back(item);
}

bool DMPrintSelection::IsLandscape() const {
    if (items.empty())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Nothing is selected to be printed.\n");
    const DMFrame* const frame = items.front().frame;
    const SIZE size = frame ? frame->GetImageSize() : SIZE();
    return size.cx > size.cy;
}
