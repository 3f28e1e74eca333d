#include "StudyDataModel/DMSearchFilter.h"

#include "Platform/StringTable.h"

DMSearchFilter::DMSearchFilter(std::string name, std::vector<DMDicomAttribute> keys, bool useWildcards)
    : DMDicomAttributesCollection(name.empty() ? platform::LoadString(3258) : std::move(name), std::move(keys)),
      useWildcards(useWildcards) {}

void DMSearchFilter::Reset() {
    SetName(platform::LoadString(3258));
    SetAttributes({});
    useWildcards = true;
}
