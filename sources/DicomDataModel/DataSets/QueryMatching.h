#pragma once

#include "DicomDataModel/DataSets/DMDicomAttribute.h"

#include <string>

// Whether a value meets the condition that a key of a query makes, as archives see it: "*" and "?" stand for other
// characters, "\" parts alternatives, dates and times may lie in a range "from-to", and the case of letters does not
// count. A key without a value makes none.
bool MeetsCondition(const std::string& value, const DMDicomAttribute& key);
