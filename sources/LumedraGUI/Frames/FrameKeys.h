#pragma once

#include "Platform/Commands/KeyCodes.h"

class DMLumedraDoc;

// The keys of all commands are the same in all windows. The document has them, the settings those that the user has
// changed.
void LoadAcceleratorTable(DMLumedraDoc& document);
void SaveAcceleratorTable(const DMLumedraDoc& document);
