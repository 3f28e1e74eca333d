#include "LumedraInfrastructure/DMErrorCode.h"

#include "Platform/StringTable.h"

std::string DMErrorCode::GetText() const {
    return stringId != 0 ? platform::LoadString(stringId) : text;
}
