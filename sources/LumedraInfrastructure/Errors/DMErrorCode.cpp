#include "LumedraInfrastructure/Errors/DMErrorCode.h"

#include "Platform/Texts/StringTable.h"

std::string DMErrorCode::GetText() const {
    return stringId != 0 ? platform::LoadString(stringId) : text;
}
