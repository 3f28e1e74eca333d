#include "DicomDataModel/Codecs/PixelRefusal.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"

#include <dcmtk/dcmdata/dcdatset.h>
#include <dcmtk/dcmdata/dcdeftag.h>
#include <dcmtk/dcmdata/dcelem.h>
#include <dcmtk/dcmdata/dcxfer.h>

namespace {

constexpr auto SUCCESS = DMBasicErrorCode::SUCCESS;

bool IsKnownLayout(int samplesPerPixel, int bitsOfSample, std::string_view interpretation) {
    if (samplesPerPixel == 1)
        return bitsOfSample == 1 || bitsOfSample == 8 || bitsOfSample == 16;
    const bool isKnownColour = interpretation == "RGB" || interpretation == "YBR_FULL" ||
                               (interpretation == "YBR_FULL_422" && bitsOfSample == 8);
    return samplesPerPixel == 3 && isKnownColour && (bitsOfSample == 8 || bitsOfSample == 16);
}

// A small file must not take gigabytes. Images of usual sizes are shown as far as they have arrived.
bool IsNearlyEmpty(const DMDataset& dataset, std::size_t byteCount) {
    constexpr std::size_t mostOfAnyScanner = 1 << 26, leastShare = 16;
    const std::size_t pixelCount = std::size_t{dataset.GetUint16(tag::Rows)} * dataset.GetUint16(tag::Columns);
    return pixelCount > std::max(mostOfAnyScanner, byteCount * leastShare);
}

std::string FindLayoutRefusal(const DMDataset& dataset, std::size_t byteCount) {
    std::uint16_t value = 0;
    for (const std::uint32_t tag : {tag::Rows, tag::Columns, tag::BitsStored, tag::HighBit, tag::BitsAllocated})
        if (dataset.FindUint16(tag, value) != SUCCESS)
            return "The image does not tell how its pixels are stored.\n";
    const int bitsOfSample = value;
    dataset.FindUint16OrDefault(tag::SamplesPerPixel, value, 1);
    const int samplesPerPixel = value;
    std::string interpretation;
    dataset.FindStringOrDefault(tag::PhotometricInterpretation, interpretation, samplesPerPixel == 3 ? "RGB" : "");
    if (!IsKnownLayout(samplesPerPixel, bitsOfSample, interpretation))
        return "The pixels of the image are stored in a way that cannot be shown: " + std::to_string(samplesPerPixel) +
               " x " + std::to_string(bitsOfSample) + " bits, " + interpretation + ".\n";
    if (interpretation == "PALETTE COLOR" && dataset.ContainsTag(tag::RedPaletteColorLookupTableDescriptor) != SUCCESS)
        return "The image has a palette without colours.\n";
    if (IsNearlyEmpty(dataset, byteCount))
        return "Nearly all of the image is missing.\n";
    return {};
}

std::string DescribeMissingPixels(const DMDataset& dataset) {
    for (const std::uint32_t tag : {tag::FloatPixelData, tag::DoubleFloatPixelData})
        if (dataset.ContainsTag(tag) == SUCCESS)
            return "The pixels of the image are numbers with fractions, which cannot be shown.\n";
    return "The image has no pixels.\n";
}

} // namespace

std::string FindPixelRefusal(const DMDataset& dataset) {
    std::span<const std::uint16_t> pixels;
    if (dataset.FindPixelData(pixels) == SUCCESS)
        return FindLayoutRefusal(dataset, pixels.size_bytes());
    DcmElement* compressed = nullptr;
    dataset.GetDcmDataset()->findAndGetElement(DCM_PixelData, compressed);
    return compressed && !compressed->isEmpty() ? DescribeUnknownCompression(*dataset.GetDcmDataset())
                                                : DescribeMissingPixels(dataset);
}

std::string DescribeUnknownCompression(DcmDataset& dataset) {
    const DcmXfer syntax(dataset.getOriginalXfer());
    const std::string name = syntax.isEncapsulated() ? std::string("as ") + syntax.getXferName() : "in an unknown way";
    return "The image is compressed " + name + ". Only JPEG 2000 can be shown.\n";
}
