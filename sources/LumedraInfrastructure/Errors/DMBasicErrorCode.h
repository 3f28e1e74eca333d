#pragma once

#include "LumedraInfrastructure/Errors/DMErrorCode.h"

// The codes of module 0, which every part of the system uses.
struct DMBasicErrorCode {
    static constexpr DMErrorCode SUCCESS{0, 0, "DMBasicErrorCode::SUCCESS"};
    static constexpr DMErrorCode GENERIC{0, 1, "DMBasicErrorCode::GENERIC"};
    static constexpr DMErrorCode NO_MEMORY{0, 2, "DMBasicErrorCode::NO_MEMORY"};
    static constexpr DMErrorCode OBJECT_NOT_CREATED{0, 3, "DMBasicErrorCode::OBJECT_NOT_CREATED"};
    static constexpr DMErrorCode OBJECT_NOT_INITIALISED{0, 4, "DMBasicErrorCode::OBJECT_NOT_INITIALISED"};
    static constexpr DMErrorCode MFC_OBJECT_METHOD_FAILED{0, 5, "DMBasicErrorCode::MFC_OBJECT_METHOD_FAILED"};
    static constexpr DMErrorCode OUT_OF_RANGE{0, 6, "DMBasicErrorCode::OUT_OF_RANGE"};
    static constexpr DMErrorCode OBJECT_INVALID{0, 7, "DMBasicErrorCode::OBJECT_INVALID"};
    static constexpr DMErrorCode ARGUMENT_INVALID{0, 8, "DMBasicErrorCode::ARGUMENT_INVALID"};
    static constexpr DMErrorCode POINTER_INVALID{0, 9, "DMBasicErrorCode::POINTER_INVALID"};
    static constexpr DMErrorCode FUNCTION_FAILED{0, 10, "DMBasicErrorCode::FUNCTION_FAILED"};
    static constexpr DMErrorCode TRACE{0, 11, "TRACE"}; // marks trace records, which are no failures
};
