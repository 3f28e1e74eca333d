#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/Requests/DMDicomCommand.h"

#include <optional>
#include <string>
#include <vector>

// The keys of a request.
using QueryCriteria = std::vector<DMDicomAttribute>;

bool HasCriterion(const QueryCriteria& criteria, std::uint32_t tag);
// The element's value; throws when it has none.
void AddQueryCriterion(QueryCriteria& criteria, std::uint32_t tag, const DMDicomTreeElement& element,
                       Relatives relatives = Relatives::None);
[[noreturn]] void ThrowMissingKey(std::uint32_t tag);

// What answers have to meet. Other keys only want to be told, or say how to search.
bool IsCondition(const DMDicomAttribute& key);

// What an answer tells; none when it leaves that out, which is not the same as empty. One odd value does not spoil it.
std::optional<std::string> ReadAnswer(const DMDataset& answer, std::uint32_t tag);
// None when the answer does not tell it. Where archives are asked about studies, they may leave what belongs to series
// empty.
std::optional<bool> Meets(const DMDataset& answer, const DMDicomAttribute& condition);
bool SpeaksAgainst(const DMDataset& answer, const QueryCriteria& conditions); // against any of them

// Archives take a time of day for one of every day in a range of dates: only in one that begins today it does no harm.
bool BeginsToday(const std::string& dateRange);

// Relative study dates ("TODAY", "DAYS7") become dates.
void AddCriteriaToDataset(const QueryCriteria& criteria, DMDataset& request);
