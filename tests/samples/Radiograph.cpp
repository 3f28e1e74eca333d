#include "samples/Radiograph.h"

#include "samples/Noise.h"

#include <algorithm>
#include <cmath>

namespace samples {

Detector Scaled(const Detector& detector, int matrix) {
    if (matrix == 0)
        return detector;
    const float factor = static_cast<float>(matrix) / static_cast<float>(detector.rows);
    return {detector.spacing / factor, static_cast<int>(static_cast<float>(detector.columns) * factor), matrix};
}

Picture Develop(Picture water, float spacing, int seed) {
    for (int row = 0, index = 0; row < water.rows; ++row)
        for (int column = 0; column < water.columns; ++column, ++index) {
            float& pixel = water.pixels[static_cast<std::size_t>(index)];
            // The fewer quanta arrive, the more they scatter.
            pixel += 0.9f * std::exp(pixel / 160) * Grain(column, row, seed);
        }
    const Picture wide = water.Blurred(30 / spacing);
    const Picture near = water.Blurred(2 / spacing);
    Picture narrowed = water;
    std::vector<float> body;
    for (std::size_t index = 0; index < water.pixels.size(); ++index) {
        const float pixel = water.pixels[index];
        narrowed.pixels[index] = pixel - 0.5f * wide.pixels[index] + 0.5f * (pixel - near.pixels[index]);
        if (pixel > 60 && index % 7 == 0)
            body.push_back(narrowed.pixels[index]);
    }
    const auto middle = body.begin() + static_cast<std::ptrdiff_t>(body.size() / 2);
    std::ranges::nth_element(body, middle);
    for (std::size_t index = 0; index < water.pixels.size(); ++index)
        narrowed.pixels[index] =
            water.pixels[index] < 4 ? 0 : 1 / (1 + std::exp((*middle - narrowed.pixels[index]) / 26));
    return narrowed;
}

void PutExposure(DcmDataset& dataset, const Picture& picture, const char* photometric) {
    const bool inverted = std::string_view(photometric) == "MONOCHROME1";
    std::vector<std::uint16_t> pixels(picture.pixels.size());
    std::ranges::transform(picture.pixels, pixels.begin(), [&](float pixel) {
        const float value = std::clamp(inverted ? 1 - pixel : pixel, 0.0f, 1.0f);
        return static_cast<std::uint16_t>(std::lround(value * 4095));
    });
    PutPixels(dataset, {picture.columns, picture.rows, 12, photometric}, pixels);
    Put(dataset, {{DCM_WindowCenter, "2048"}, {DCM_WindowWidth, "4096"}});
}

void PutDigitalDetector(DcmDataset& dataset, const Detector& panel) {
    Put(dataset, {
                     {DCM_ImageType, "ORIGINAL\\PRIMARY\\"},
                     {DCM_PresentationIntentType, "FOR PRESENTATION"},
                     {DCM_ImageLaterality, "U"},
                     {DCM_ImagerPixelSpacing, Decimals({panel.spacing, panel.spacing})},
                     {DCM_PixelIntensityRelationship, "LOG"},
                     {DCM_PixelIntensityRelationshipSign, "1"},
                     {DCM_RescaleIntercept, "0"},
                     {DCM_RescaleSlope, "1"},
                     {DCM_RescaleType, "US"},
                     {DCM_PresentationLUTShape, "IDENTITY"},
                     {DCM_LossyImageCompression, "00"},
                     {DCM_BurnedInAnnotation, "NO"},
                     {DCM_DetectorType, "SCINTILLATOR"},
                     {DCM_PositionerType, "NONE"},
                 });
    Check(dataset.insertEmptyElement(DCM_AcquisitionContextSequence));
}

} // namespace samples
