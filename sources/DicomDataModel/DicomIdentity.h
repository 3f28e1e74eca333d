#pragma once

#include <string>

// How the workstation names itself in files and on associations. All its own identifiers begin with the root, which is
// the project's to extend: it was made from a UUID.
inline constexpr const char* implementationUidRoot = "2.25.18621025087572180999637312978056432027";
inline constexpr const char* implementationClassUid = "2.25.18621025087572180999637312978056432027.0.204";
inline constexpr const char* implementationVersionName = "VELTO_DICOM_204";

// A new identifier for an instance, a series or a study.
std::string GenerateUid();
