#pragma once

#include "DicomDataModel/DataSets/DMDicomMetaModel.h"

// The attributes that can be printed over an image.
class DMDicomOverlayMetaModel : public DMDicomMetaModel {
public:
    static const DMDicomOverlayMetaModel& GetInstance();

private:
    DMDicomOverlayMetaModel();
};

// Whether the overlay shows the value with its configured number of decimals. Throws for a tag the overlay lacks.
bool IsDecimalOverlayTag(std::uint32_t tag);
