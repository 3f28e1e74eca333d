#include "LumedraDataModel/LoadResourceString.h"

#include "Platform/Texts/StringTable.h"

std::string LoadResourceString(unsigned stringId) {
    const auto text = platform::LoadString(stringId);
    return text.empty() ? " " : text;
}
