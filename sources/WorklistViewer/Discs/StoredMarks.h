#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

class DMArchiveLocation;
class DMLumedraDoc;

// What readers measure and draw in images, calibrate and turn. Archives that know Lumedra keep it in the images.
using StoredMarks = std::map<std::string, DMDicomAttributesContainer>; // by the images' UIDs

// Those that are open were loaded without what has been stored since, here and by others: the archive tells it. None
// when the user does not go on.
std::optional<StoredMarks> FindStoredMarks(const std::vector<DMDicomTreeElement*>& images,
                                           const DMArchiveLocation& archive, DMLumedraDoc& document);
