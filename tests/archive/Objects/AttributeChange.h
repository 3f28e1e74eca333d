#pragma once

#include "archive/Objects/Record.h"

namespace archive {

// What a request wants to change: its attributes without those that only name the objects.
Record ChangesIn(const Record& request);

// Puts new values into an object. Its text becomes UTF-8 when its own character set may lack something; false when that
// is not possible.
bool Apply(const Record& changes, DcmDataset& object);

// The part of a record that is the same for all studies of a patient, or for all series of a study. Who he is belongs
// to the patient; his weight, allergies and the like are told by each study for itself.
Record PatientPart(const Record& record);
Record StudyPart(const Record& record);

} // namespace archive
