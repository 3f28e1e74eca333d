#pragma once

#include "LumedraInfrastructure/Errors/DMErrorCode.h"

#include <string>
#include <string_view>

// The text in which exceptions and trace records appear in the log:
// "{(module:code-text)\n<label>description\nSource:file@line}\n".
std::string ComposeReport(const DMErrorCode& code, std::string_view label, std::string_view description,
                          std::string_view sourceFile, int line);
