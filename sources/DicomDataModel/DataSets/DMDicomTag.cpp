#include "DicomDataModel/DataSets/DMDicomTag.h"

#include "Platform/Texts/StringTable.h"

DMDicomTag::DMDicomTag(std::uint32_t tag, unsigned nameId, DMValueRepresentation valueRepresentation, int kind,
                       int queryUsage, int display, int hangingProtocolClass)
    : tag(tag),
      name(platform::LoadString(nameId)),
      valueRepresentation(valueRepresentation),
      kind(kind),
      queryUsage(queryUsage),
      display(display),
      hangingProtocolClass(hangingProtocolClass) {}
