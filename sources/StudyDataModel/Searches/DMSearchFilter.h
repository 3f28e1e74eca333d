#pragma once

#include "StudyDataModel/Searches/DMDicomAttributesCollection.h"

// A named set of query keys.
class DMSearchFilter : public DMDicomAttributesCollection {
public:
    // An empty name becomes "UnspecifiedSearchFilter".
    explicit DMSearchFilter(std::string name = {}, std::vector<DMDicomAttribute> keys = {}, bool useWildcards = true);

    void Reset(); // as if newly made without arguments

    // Names and numbers of patients and requests are also found by their beginning.
    bool UsesWildcards() const { return useWildcards; }
    void SetUseWildcards(bool use) { useWildcards = use; }

private:
    bool useWildcards;
};
