#pragma once

#include <string>

class DMDicomTreeElement;
class DMDisplaySetManager;
class DMLumedraDoc;

// Of the images that are opened: then each should tell its own.
bool HasBothSides(const DMDisplaySetManager& opened);

// What the user must know of the series in a viewport, for its pictures do not show it.
struct SeriesStatus {
    SeriesStatus() = default;
    SeriesStatus(const DMDicomTreeElement& series, DMLumedraDoc& document);

    std::string priorDate;          // of the study, when a newer one is opened, too; else empty
    std::string sharedDate;         // and time, when an older one of the same day is opened, too; else empty
    std::string studyDescription;   // when another study is opened, too: a right knee looks like a left one
    bool hasBothSides = false;      // what is opened
    bool hasSeveralBValues = false; // of diffusion: each image should tell its own
    bool hasSeveralEchoTimes = false;
    int missingImages = 0;
    bool isLoading = false;         // so the missing images may still come
    std::string missingReason;      // why the first of them could not be had: a thousand reasons would hide the picture
    std::size_t unloadedSeries = 0; // of all that were chosen: those that could not be had at all
    std::string notShown;           // "3": radiographs and series of all that is opened, when all have come
};
