#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"

// Whether the study has the number that is the key's value, in any letter case. A number is not part of another one; an
// asterisk stands for whatever may follow.
bool HasNumber(const DMDicomTreeElement& study, const DMDicomAttribute& key);
