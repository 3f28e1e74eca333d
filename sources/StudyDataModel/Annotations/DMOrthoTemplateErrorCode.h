#pragma once

#include "LumedraInfrastructure/DMErrorCode.h"

// The codes of module 4. Their texts are shown to the user, with the exception's description below.
struct DMOrthoTemplateErrorCode {
    static constexpr DMErrorCode FILE_NOT_FOUND{4, 0, 3071u};
    static constexpr DMErrorCode INVALID_FILE{4, 1, 3077u};
    static constexpr DMErrorCode FILE_UNREADABLE{4, 2, 3084u};
    static constexpr DMErrorCode NOT_INSTALLED{4, 3, 3085u};
    static constexpr DMErrorCode INVALID_ANNOTATION{4, 4, 3076u};
};
