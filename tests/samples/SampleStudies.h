#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class DcmDataset;

// Phantom images of each modality, with the headers that a scanner writes. The same examination always gives the same
// pixels and UIDs.
namespace samples {

struct Patient {
    std::string id = "SAMPLE-00";
    std::string name = "Sample^Sophie"; // in UTF-8; stored in the character set below
    std::string birthDate = "19610417";
    std::string sex = "F";
    std::string characterSet = "ISO_IR 100"; // as Specific Character Set has it
};

struct Examination {
    Patient patient;
    int number = 1; // tells the examinations of one patient apart: UIDs and accession number follow from it
    std::string date = "20240311";
    std::string time = "101500";
    int matrix = 0; // pixels along the longer side; 0: as many as the scanner makes
    int images = 0; // slices of a series, frames of a movie; 0: as many as the scanner makes
};

// Makes one image when called. The images of an examination may be made side by side.
using ImageMaker = std::function<std::unique_ptr<DcmDataset>()>;
using Images = std::vector<ImageMaker>;

Images CtThorax(const Examination&);    // a localizer, then the slices from the neck down, after contrast
Images MrBrain(const Examination&);     // T1, T2 and FLAIR, the T1 also from the side
Images CrThorax(const Examination&);    // PA and lateral
Images DxThorax(const Examination&);    // PA and lateral
Images DxPelvis(const Examination&);    // both hips from the front; the left leg is 8 mm shorter
Images DxWornHips(const Examination&);  // the same with prostheses, both worn; the right cup has a metal back
Images Mammography(const Examination&); // right and left CC, right and left MLO
Images Ultrasound(const Examination&);  // a movie of liver and right kidney with colour flow
Images Angiography(const Examination&); // a movie of the left coronary artery

enum class Encoding { ExplicitLittleEndian, ImplicitLittleEndian, Jpeg2000Lossless };

// Writes a DICOM file. The data set's pixels stay compressed when they have to be for it.
void Save(DcmDataset&, const std::filesystem::path&, Encoding = Encoding::ExplicitLittleEndian);
// Writes the images of all examinations into a new folder, numbered from 1, and answers the folder.
std::filesystem::path Save(const std::vector<Images>& examinations, const std::filesystem::path& folder);

} // namespace samples
