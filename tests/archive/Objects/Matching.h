#pragma once

#include "archive/Objects/Record.h"

namespace archive {

// Whether a record answers a query: every key must match, those in sequences within one and the same item. An empty key
// matches everything.
bool Matches(const Record& keys, const Record& record);

// The answer: what the record holds for each key.
Record SelectKeys(const Record& keys, const Record& record);

} // namespace archive
