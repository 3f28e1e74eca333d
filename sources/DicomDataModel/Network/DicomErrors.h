#pragma once

#include "DicomDataModel/Network/DMDicomErrorCode.h"

#include <dcmtk/ofstd/ofcond.h>

#include <cstdint>
#include <source_location>
#include <string>
#include <string_view>

// Returns when the condition is good; else throws a DMException that names the failed step and the toolkit's reason.
// The code is ARCHIVE_NOT_FOUND when a command could not be sent, COMMAND_FAILED in every other case.
void ThrowDicomConditionError(const OFCondition& condition, std::string_view failedStep,
                              std::source_location where = std::source_location::current());

// What an archive's refusal means to the user, and what to do about it. The number itself gets into the log.
std::string DescribeStatus(std::uint16_t status);
bool IsOutOfResources(std::uint16_t status); // the archive may do the same in a moment

// Throws a DMException; a number other than 0 (a tag, a status) is added to the text as eight hexadecimal digits.
[[noreturn]] void ThrowDMException(const DMErrorCode& code, std::string_view text, std::uint32_t number = 0,
                                   std::source_location where = std::source_location::current());
