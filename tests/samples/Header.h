#pragma once

#include "samples/SampleStudies.h"

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dctk.h>

#include <cstdint>
#include <initializer_list>
#include <span>

namespace samples {

// The toolkit reports failures as values; here they end the making of an image.
void Check(const OFCondition&);

struct Element {
    DcmTagKey tag;
    std::string value;
};

void Put(DcmItem&, std::initializer_list<Element>);
void PutCode(DcmItem&, const DcmTagKey& sequence, const char* value, const char* scheme, const char* meaning);

// As a decimal string holds it: at most 16 characters
std::string Decimal(double value);
std::string Decimals(std::initializer_list<double> values);

// The same name always gives the same UID.
std::string Uid(const std::string& name);

// Images of one examination with positions share it.
std::string FrameOfReference(const Examination&);

struct Series {
    int number = 1;
    const char* modality = "";
    std::string description;
    const char* storageClass = "";
    const char* station = "";
};

// A data set with all that tells patient, study, series, equipment and image
std::unique_ptr<DcmDataset> MakeDataset(const Examination&, const Series&, int instance);

struct PixelFormat {
    int columns = 0;
    int rows = 0;
    int bitsStored = 12;
    const char* photometric = "MONOCHROME2";
};

void PutPixels(DcmDataset&, const PixelFormat&, std::span<const std::uint16_t> pixels);
void PutPixels(DcmDataset&, const PixelFormat&, std::span<const std::uint8_t> pixels);

} // namespace samples
