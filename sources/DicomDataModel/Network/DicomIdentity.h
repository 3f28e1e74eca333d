#pragma once

#include "DicomDataModel/DataSets/UidRoot.h"

#include <string>

// How the workstation names itself in files and on associations.
inline const std::string implementationClassUid = UidRoot + std::string(".0.204");
inline constexpr const char* implementationVersionName = "VELTO_DICOM_204";

// A new identifier for an instance, a series or a study.
std::string GenerateUid();
