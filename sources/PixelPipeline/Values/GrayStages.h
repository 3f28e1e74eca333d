#pragma once

#include "DicomDataModel/DataSets/DicomTags.h"
#include "PixelPipeline/Values/DMDicomLUT.h"

// What an image prescribes on the way from a stored value to a shade of gray: first the modality's table or rescaling,
// then a table or a window, at last the presentation's table.
struct GrayStages {
    double ToModality(int value, bool isSigned) const;
    int CountDecimals() const; // that tell values of the modality apart; 0 when all are whole

    DMDicomLUT modalityLut{tag::LUTDescriptor, tag::LUTData, tag::ModalityLUTSequence};
    double rescaleSlope = 1;
    double rescaleIntercept = 0;
    DMDicomLUT voiLut{tag::LUTDescriptor, tag::LUTData, tag::VOILUTSequence};
    DMDicomLUT presentationLut{tag::LUTDescriptor, tag::LUTData, tag::PresentationLUTSequence};
};
