#pragma once

class DMLumedraDoc;
class DMPACSProfile;

// What the user expects of a click on a profile: whatever is shown or under way ends, and the work list fills with what
// the profile finds.
void QueryPACSProfile(DMLumedraDoc& document, DMPACSProfile& profile);
