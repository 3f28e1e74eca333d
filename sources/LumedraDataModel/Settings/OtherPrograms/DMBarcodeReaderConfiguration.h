#pragma once

#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/System/Types.h"

enum class BarcodeUse : int { All = 0, FirstCharacters = 1, LastCharacters = 2 };

// What happens with a scanned code.
struct DMBarcodeReaderConfiguration {
    bool showWorkListViewer = true; // after the query; otherwise the images
    bool showRelevantStudies = false;
    bool startupSpeech = true;             // dictation begins with the study
    DWORD queryTag = tag::AccessionNumber; // the attribute that the code is searched in, or PatientID
    BarcodeUse barcodeUse = BarcodeUse::All;
    int numberOfCharacters = 6;
    bool queryWorklistServer = false; // which knows the accession number

    bool operator==(const DMBarcodeReaderConfiguration&) const = default;
};
