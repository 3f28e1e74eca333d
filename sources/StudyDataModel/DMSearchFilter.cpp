#include "StudyDataModel/DMSearchFilter.h"

#include "Platform/StringTable.h"
#include "Platform/TextIds.h"

DMSearchFilter::DMSearchFilter(std::string name, std::vector<DMDicomAttribute> keys, bool useWildcards)
    : DMDicomAttributesCollection(name.empty() ? platform::LoadString(text::UnspecifiedSearchFilter) : std::move(name),
                                  std::move(keys)),
      useWildcards(useWildcards) {}

void DMSearchFilter::Reset() {
    SetName(platform::LoadString(text::UnspecifiedSearchFilter));
    SetAttributes({});
    useWildcards = true;
}
