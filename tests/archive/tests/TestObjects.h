#pragma once

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dctk.h>

#include <filesystem>
#include <map>
#include <string>

// Attributes by tag, in the form of a dump: all that a tiny object or a request of these tests needs.
using Attributes = std::map<DcmTagKey, std::string>;

inline const DcmTagKey Annotations(0x2E15, 0x1069);
inline const DcmTagKey FirstParameter(0x2E15, 0x10A2);
inline const DcmTagKey SecondParameter(0x2E15, 0x10A3);

std::unique_ptr<DcmDataset> MakeDataset(const Attributes& attributes); // with the creators of the private groups
std::string ValueOf(DcmItem& item, const DcmTagKey& tag);

constexpr int imageRows = 40;
constexpr int imageColumns = 48;
std::vector<Uint16> ImagePixels(); // signed, 12 bits of 16

// The image, or with no pixels another object, "study.series.image", such as "1.2.3", in a file of the folder; what is
// given goes before the defaults.
std::filesystem::path WriteImage(const std::filesystem::path& folder, const std::string& uid,
                                 const Attributes& attributes = {}, const std::vector<Uint16>& pixels = ImagePixels());
std::filesystem::path NewFolder(const std::string& name);
