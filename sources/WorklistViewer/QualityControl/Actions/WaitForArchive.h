#pragma once

#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"

// Starts archive operations and lets the user wait for their end. Throws what went wrong, instead of showing it;
// USER_CANCELLED when the user has not waited.
void WaitForArchive(const std::function<void(DMLumedraWorkflow&)>& start);
