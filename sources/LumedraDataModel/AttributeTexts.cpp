#include "LumedraDataModel/AttributeTexts.h"

#include "Platform/StringTable.h"

int PriorityTextToIndex(std::string_view text) {
    if (text == platform::LoadString(4112))
        return 2;
    return text == platform::LoadString(4114) || text == platform::LoadString(4115) ? 1 : 0;
}

bool IsYesText(std::string_view text) {
    return text == platform::LoadString(4120);
}
