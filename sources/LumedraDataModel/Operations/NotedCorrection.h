#pragma once

#include "LumedraDataModel/Operations/DiskNote.h"

#include <string>

class DMDicomAttributesContainer;
class DMDicomTreeElement;
class DMPACSProfile;
struct ImageChanges;

// What quality control has corrected here, and a device that sends the study once more does not know. The notes are
// such as ReadNotedStudy reads.
DiskNote::Fields NoteNewPatient(const DMDicomTreeElement& study, const DMPACSProfile& profile,
                                const DMDicomAttributesContainer& newValues);
// Of this study, series or image. Empty when it does not matter to readers.
DiskNote::Fields NoteCorrected(const DMDicomTreeElement& element, const DMPACSProfile& profile,
                               const DMDicomAttributesContainer& newValues);
// The device knows none of several corrections.
void AddEarlierCorrection(DiskNote::Fields& fields, const DiskNote& earlier);

bool IsCorrection(const DiskNote& note);
std::string FormatOwner(const DiskNote::Fields& study); // "Doe, John (4711)"
// A line for each that is lost
std::string DescribeLostCorrections(const DiskNote& note, const ImageChanges& changes);
