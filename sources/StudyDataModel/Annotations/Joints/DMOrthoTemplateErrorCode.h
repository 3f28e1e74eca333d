#pragma once

#include "LumedraInfrastructure/Errors/DMErrorCode.h"

// The codes of module 4. Their texts are shown to the user, with the exception's description below.
struct DMOrthoTemplateErrorCode {
    static constexpr int module = 4;
    static constexpr DMErrorCode FILE_NOT_FOUND{module, 0, 3071u};
    static constexpr DMErrorCode INVALID_FILE{module, 1, 3077u};
    static constexpr DMErrorCode FILE_UNREADABLE{module, 2, 3084u};
    static constexpr DMErrorCode NOT_INSTALLED{module, 3, 3085u};
    static constexpr DMErrorCode INVALID_ANNOTATION{module, 4, 3076u};
};
