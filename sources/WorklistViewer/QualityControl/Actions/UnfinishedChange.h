#pragma once

#include "LumedraDataModel/Operations/DiskNote.h"

class DMQCAction;

// A change by quality control that is cut off leaves half a study, which looks whole. The note is written before it
// begins, and done when the user has heard what became of it.
DiskNote NoteChange(const DMQCAction& action);

// Those that earlier sessions have not ended, once.
void TellUnfinishedChanges();
