#pragma once

class DMLumedraDoc;
class DMPACSProfile;

// What the user expects of a click on a profile: whatever is shown or under way ends, and the work list fills with what
// the profile finds.
void QueryPACSProfile(DMLumedraDoc& document, DMPACSProfile& profile);

// The selected profile asks again. The user says what to look for where the profile leaves it to him.
void RefreshWorkList(DMLumedraDoc& document);
