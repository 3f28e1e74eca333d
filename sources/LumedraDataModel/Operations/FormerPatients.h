#pragma once

#include "StudyDataModel/Workflows/ImageChanges.h"

#include <string>
#include <vector>

class DMPACSProfile;

// Quality control corrects and moves studies while others read them, and what is open still names the former patient.

// Shows both patients above the question.
bool ConfirmsNewPatient(const PatientChange& change, const std::string& question);

// For images, reports or whole studies that are to leave this workstation, with their patient's name on them. False
// when the archive has them under another one by now, or not in their study any more, which the user is told, and when
// he does not wait for its answer. It is asked once for each study.
bool BelongToTheirPatients(const std::vector<const DMDicomTreeElement*>& elements, const DMPACSProfile& profile);
