#pragma once

#include "StudyDataModel/Workflows/ImageChanges.h"

#include <optional>
#include <string>
#include <vector>

class DMPACSProfile;

// Quality control corrects and moves studies while others read them, and what is open still names the former patient.

// Shows both patients above the question.
bool ConfirmsNewPatient(const PatientChange& change, const std::string& question);

// For images, reports and whole studies that the archive has under another patient by now, or not in their study any
// more: a line for each study, which is asked about once. None when the user does not wait for the answer.
std::optional<std::string> DescribeFormerPatients(const std::vector<const DMDicomTreeElement*>& elements,
                                                  const DMPACSProfile& profile);

// For what is to leave this workstation with its patient's name on it. False when there are such, which the user is
// told, and when he does not wait for the answer.
bool BelongToTheirPatients(const std::vector<const DMDicomTreeElement*>& elements, const DMPACSProfile& profile);
