#pragma once

#include "LumedraDataModel/Operations/DiskNote.h"

#include <memory>
#include <optional>
#include <set>

class DMDicomAttributesContainer;
class DMDicomTreeElement;
class DMPACSProfile;
struct NewPlace;

// A note of a study tells which images the user knows: enough for RememberImages.
DiskNote::Fields NoteStudy(const DMDicomTreeElement& study, const DMPACSProfile& profile);
// How this study, series or image is listed, and all below it, as far as corrections of it matter to readers.
void NoteKnownValues(DiskNote::Fields& notedStudy, const DMDicomTreeElement& element);
// What stays when these images of one study go, and may still come to their series, or to the study if nothing stays.
// Also to those of which the earlier note tells this.
DiskNote::Fields NoteFormerStudy(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile,
                                 const std::optional<DiskNote>& earlier);
// The study where others have moved it, with all that is there now. What else the note tells stays.
DiskNote::Fields NoteNewPlace(const DiskNote& study, const NewPlace& place);
// Whose the study is, whatever comes into it.
DiskNote::Fields NoteOwner(const DMDicomTreeElement& study, const DMPACSProfile& profile);
// What this study, series or image has got from quality control, as far as it matters to readers.
void NoteCorrections(DiskNote::Fields& ownedStudy, const DMDicomTreeElement& element,
                     const DMDicomAttributesContainer& newValues);
bool StaysAny(const DiskNote::Fields& formerStudy);
std::set<std::string> ReadNotedImages(const DiskNote& note);              // their UIDs
std::unique_ptr<DMDicomTreeElement> ReadNotedStudy(const DiskNote& note); // as the only one of its patient
std::set<std::string> ReadWantedSeries(const DiskNote& note);             // none stands for all
