#pragma once

#include "DicomDataModel/DataSets/DMDicomDictionary.h"

#include <cstdint>
#include <string>

// What the workstation knows about one attribute and does with it: a row in the table of a meta model.
struct DMDicomTag {
    DMDicomTag(std::uint32_t tag, unsigned nameId, DMValueRepresentation valueRepresentation, int kind, int queryUsage,
               int display, int hangingProtocolClass);

    std::uint32_t tag;
    std::string name; // for people, from the string table
    DMValueRepresentation valueRepresentation;
    int kind;                 // 0: offered by all attribute editors, 1: by the tag chooser and 3-D viewers only
    int queryUsage;           // 0: every query asks for it
    int display;              // 1: shown by default
    int hangingProtocolClass; // criteria of hanging protocols: 0 none, 1 and 3 all, 2 display criteria only
};
