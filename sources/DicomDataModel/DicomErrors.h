#pragma once

#include "DicomDataModel/DMDicomErrorCode.h"

#include <dcmtk/ofstd/ofcond.h>

#include <cstdint>
#include <source_location>
#include <string_view>

// Returns when the condition is good; else throws a DMException that names the failed step and the toolkit's reason.
// The code is ARCHIVE_NOT_FOUND when a command could not be sent, COMMAND_FAILED in every other case.
void ThrowDicomConditionError(const OFCondition& condition, std::string_view failedStep,
                              std::source_location where = std::source_location::current());

// Throws a DMException; a number other than 0 (a tag, a status) is added to the text as eight hexadecimal digits.
[[noreturn]] void ThrowDMException(const DMErrorCode& code, std::string_view text, std::uint32_t number = 0,
                                   std::source_location where = std::source_location::current());
