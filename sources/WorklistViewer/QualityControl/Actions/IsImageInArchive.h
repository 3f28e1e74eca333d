#pragma once

#include "DicomDataModel/DataSets/DMDicomAttributesContainer.h"

class DMArchiveLocation;
class DMDicomTreeElement;

// The UIDs of an image, its series and its study.
DMDicomAttributesContainer GetImageKeys(const DMDicomTreeElement& image);

// Asks the archive while the user waits. Throws when it does not tell.
bool IsImageInArchive(const DMDicomAttributesContainer& keys, const DMArchiveLocation& location);
