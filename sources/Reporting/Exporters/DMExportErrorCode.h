#pragma once

#include "LumedraInfrastructure/Errors/DMException.h"

// The codes of module 2, printing and export.
struct DMExportErrorCode {
    static constexpr DMErrorCode UnknownExporter{2, 2, 19006U};
    static constexpr DMErrorCode NotSupported{2, 3, 19000U};
    static constexpr DMErrorCode JobFileNotCreated{2, 4, 19003U};
    static constexpr DMErrorCode JobFileNotReopened{2, 4, 19004U};
    static constexpr DMErrorCode WriteFailed{2, 5, 19002U};
    static constexpr DMErrorCode NotQueued{2, 6, 19010U};
};

// The user gets to see what has failed and, below that, where and why.
inline DMException MakeExportException(const DMErrorCode& code, const std::string& details,
                                       std::source_location where = std::source_location::current()) {
    return {code, code.GetText() + "\n" + details + "\n", where};
}
