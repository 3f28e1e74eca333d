#include "DicomDataModel/DMDicomTag.h"

#include "Platform/StringTable.h"

DMDicomTag::DMDicomTag(std::uint32_t tag, unsigned nameId, DMValueRepresentation valueRepresentation, int kind,
                       int queryUsage, int display, int hangingProtocolClass)
    : tag(tag),
      name(platform::LoadString(nameId)),
      valueRepresentation(valueRepresentation),
      kind(kind),
      queryUsage(queryUsage),
      display(display),
      hangingProtocolClass(hangingProtocolClass) {}
