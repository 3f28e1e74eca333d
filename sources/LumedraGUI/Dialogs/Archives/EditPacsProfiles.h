#pragma once

class DMLumedraDoc;
class DMPACSProfile;
class QWidget;

// The queries that the user starts with a click, and the folders in which he finds them.
void EditPacsProfiles(DMLumedraDoc& document, QWidget* parent);
void EditPacsProfile(DMLumedraDoc& document, DMPACSProfile& profile, QWidget* parent); // a new one enters the list
void EditPacsProfileFolders(DMLumedraDoc& document, QWidget* parent);
void ShowAndSaveProfiles(DMLumedraDoc& document); // after each change of them, or of their folders
