#pragma once

#include <string>

class DMDicomTreeElement;

enum class NamedBy { AllStudies, SelectedStudies };

// "Doe, Jane / Miller, Jane" where the studies tell several: she has married, or two people have got into one row.
std::string GetPatientNames(const DMDicomTreeElement& patient, NamedBy studies);
