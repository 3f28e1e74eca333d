#pragma once

#include "DicomDataModel/DMDicomTreeElement.h"

#include <vector>

class DMDataset;

// The keys of a request.
using QueryCriteria = std::vector<DMDicomAttribute>;

bool HasCriterion(const QueryCriteria& criteria, std::uint32_t tag);
// The element's value; throws when it has none.
void AddQueryCriterion(QueryCriteria& criteria, std::uint32_t tag, const DMDicomTreeElement& element,
                       Relatives relatives = Relatives::None);
[[noreturn]] void ThrowMissingKey(std::uint32_t tag);

// Relative study dates ("TODAY", "DAYS7") become dates.
void AddCriteriaToDataset(const QueryCriteria& criteria, DMDataset& request);
