#pragma once

#include "StudyDataModel/Workflows/ImageChanges.h"

#include <string>

// Quality control corrects and moves studies while others read them, and what is open still names the former patient.

// Shows both patients above the question.
bool ConfirmsNewPatient(const PatientChange& change, const std::string& question);
