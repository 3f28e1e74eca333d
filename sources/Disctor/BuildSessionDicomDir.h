#pragma once

#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <vector>

struct DicomFile;

// What the user hears of a disc.
struct DiscListing {
    std::set<std::string> patients; // "Doe, John (4711)"
    std::string patientId;          // of one of them
    int images = 0;                 // that viewers find
    int unlistedImages = 0;
};

// Writes the DICOMDIR of a disc about the files in its DICOM folder, without those that it can't have. None when there
// is none then.
std::optional<DiscListing> BuildSessionDicomDir(const std::filesystem::path& dicomFolder,
                                                const std::filesystem::path& discFolder);

std::optional<DiscListing> ComposeDicomDir(const std::filesystem::path& discFolder,
                                           const std::vector<std::filesystem::path>& files);

// Loads the file. False when a DICOMDIR can't have it, for its name or for what it lacks.
bool CheckDicomFile(const std::filesystem::path& discFolder, const std::filesystem::path& path, DicomFile& file);
