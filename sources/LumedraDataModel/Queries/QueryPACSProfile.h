#pragma once

class DMDicomAttributesContainer;
class DMLumedraDoc;
class DMPACSProfile;

// False without an archive to ask; the user is told which one is missing. It may have been set up again since the
// profile has missed it.
bool HasArchiveToAsk(DMLumedraDoc& document, DMPACSProfile& profile);

// What the user expects of a click on a profile: whatever is shown or under way ends, and the work list fills with what
// the profile finds. Nothing ends when the profile has no archive to ask.
void QueryPACSProfile(DMLumedraDoc& document, DMPACSProfile& profile);

// The same, but where the profile leaves it to the user what to look for, he is asked when the present event has ended.
void AskAndQueryPACSProfile(DMLumedraDoc& document, DMPACSProfile& profile);

// After a change in the archive, with the selected profile. Those of the selected studies that are still there stay
// selected, with the one that their images have gone to, and no others: the next order would be about them. The new
// values are those that the user has given them.
void ShowChangedArchive(DMLumedraDoc& document, const DMDicomAttributesContainer& newValues);

// The viewer that a disc brings along lies beside its images: whoever opens that has no list to choose from.
void ShowDiscOfViewer(DMLumedraDoc& document);

void RefreshWorkList(DMLumedraDoc& document); // the selected profile asks again, or the user
