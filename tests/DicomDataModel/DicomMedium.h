#pragma once

#include <dcmtk/dcmdata/dctagkey.h>

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

// Media in folders, as discs with a DICOMDIR.
namespace test {

// One image of 16 x 12 pixels. The UIDs follow from the names: study "A" is 1.2.3.65.
struct MediumImage {
    std::string patientId;
    std::string study;
    std::string series;
    int number;
};

std::string UidOf(const std::string& names);

// A folder with the images in DICOM/IM1, DICOM/IM2 and so on, and a DICOMDIR by the toolkit's own program.
void WriteMedium(const std::filesystem::path& folder, const std::vector<MediumImage>& images);

// A record that says itself which ones follow it on its level and below it, by their places in the list.
struct DirectoryRecord {
    const char* type;
    std::vector<std::pair<DcmTagKey, std::string>> values;
    int next = -1;
    int lower = -1;
};

void WriteDicomDir(const std::filesystem::path& file, const std::vector<DirectoryRecord>& records, int first = 0);

} // namespace test
