#pragma once

class DMLumedraDoc;
class DMPACSProfile;
class QWidget;

// Asks what the profile is to look for this time, and looks for it. The profile's own search filter stays as it is.
void RunCustomQuery(DMLumedraDoc& document, DMPACSProfile& profile, QWidget* parent);
