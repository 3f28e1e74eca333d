#pragma once

#include <filesystem>
#include <vector>

struct DicomFile;

// Writes the DICOMDIR of a disc about the files in its DICOM folder. Those that it can't have are left out, and listed
// if somebody asks for them. False when there is none then.
bool BuildSessionDicomDir(const std::filesystem::path& dicomFolder, const std::filesystem::path& discFolder,
                          std::vector<std::filesystem::path>* leftOut = nullptr);

bool ComposeDicomDir(const std::filesystem::path& discFolder, const std::vector<std::filesystem::path>& files,
                     std::vector<std::filesystem::path>* leftOut = nullptr);

// Loads the file. False when a DICOMDIR can't have it, for its name or for what it lacks.
bool CheckDicomFile(const std::filesystem::path& discFolder, const std::filesystem::path& path, DicomFile& file);
