#include "LumedraDataModel/AttributeTexts.h"

int PriorityTextToIndex(std::string_view text) {
    if (text == "HIGH")
        return 2;
    return text == "MED" || text == "MEDIUM" ? 1 : 0;
}

bool IsYesText(std::string_view text) {
    return text == "Y";
}
