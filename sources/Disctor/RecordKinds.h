#pragma once

#include <dcmtk/dcmdata/dcdirrec.h>

#include <string>
#include <vector>

class DcmItem;

// What a DICOMDIR says about a file of one kind.
struct RecordKind {
    E_DirRecType type;
    std::vector<std::string> sopClasses;
    DcmTagKey number;                       // orders the records of a series
    bool isNumberInvented;                  // when the file has none
    std::vector<DcmTagKey> values;          // copied; empty when the file has none
    std::vector<DcmTagKey> valuesIfPresent; // copied when the file has them
    std::vector<DcmTagKey> required;        // without these the DICOMDIR can't have the file
};

// Null when a DICOMDIR has no records for files of this class.
const RecordKind* FindRecordKind(const std::string& sopClassUid);

bool HasValue(DcmItem& item, const DcmTagKey& tag);
std::string ValueOf(DcmItem& item, const DcmTagKey& tag); // without padding; several are parted by backslashes
