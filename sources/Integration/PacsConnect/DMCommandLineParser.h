#pragma once

#include "LumedraInfrastructure/Errors/DMErrorCode.h"

#include <string>
#include <vector>

class DMLumedraDoc;

// The commands of information systems: a line of options, each a minus sign, a letter and perhaps a value, as in
// "-aA123 -v". INFORMATION-SYSTEMS.md lists the letters and the answers.

int PacsConnectCommand(const std::string& command, DMLumedraDoc& document); // answers the number of the result
DMErrorCode ParsePacsConnectCommand(const std::string& command, DMLumedraDoc& document);

// Options are divided by a blank before a minus sign; values may have blanks and minus signs otherwise. What stands in
// the XML of a work list, as the description of a study, divides nothing.
std::vector<std::string> SplitPacsConnectCommand(const std::string& command);
