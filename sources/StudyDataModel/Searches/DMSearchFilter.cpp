#include "StudyDataModel/Searches/DMSearchFilter.h"

#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

DMSearchFilter::DMSearchFilter(std::string name, std::vector<DMDicomAttribute> keys, bool useWildcards)
    : DMDicomAttributesCollection(name.empty() ? platform::LoadString(text::UnspecifiedSearchFilter) : std::move(name),
                                  std::move(keys)),
      useWildcards(useWildcards) {}

void DMSearchFilter::Reset() {
    SetName(platform::LoadString(text::UnspecifiedSearchFilter));
    SetAttributes({});
    useWildcards = true;
}
