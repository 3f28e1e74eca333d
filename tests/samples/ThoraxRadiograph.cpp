#include "samples/Header.h"
#include "samples/Marker.h"
#include "samples/Noise.h"
#include "samples/Thorax.h"

#include <algorithm>
#include <cmath>

namespace samples {

namespace {

struct Detector {
    float spacing; // millimetres between pixels
    int columns;
    int rows;
};

struct View {
    int number;
    Thorax::Direction direction;
    const char* position;           // View Position
    const char* patientOrientation; // where the rows and where the columns lead
    const char* protocol;
    const char* code; // SNOMED code and meaning of the view
    const char* meaning;
};

constexpr View frontal{1, Thorax::Direction::FromBehind, "PA", "L\\F", "THORAX PA", "R-10214", "postero-anterior"};
constexpr View lateral{2, Thorax::Direction::FromTheSide, "LL", "P\\F", "THORAX LAT", "R-10236", "left lateral"};

// The same detector with fewer, larger pixels
Detector Scaled(const Detector& detector, int matrix) {
    if (matrix == 0)
        return detector;
    const float factor = static_cast<float>(matrix) / static_cast<float>(detector.rows);
    return {detector.spacing / factor, static_cast<int>(static_cast<float>(detector.columns) * factor), matrix};
}

// What the reading station of a detector makes of the exposure: the log of what arrived, the wide range of a chest
// narrowed so that lungs and mediastinum both show, edges a little sharper. 0 is black, 1 white.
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

Picture Expose(const Thorax& thorax, const View& view, const Detector& detector, int seed) {
    const float width = detector.spacing * static_cast<float>(detector.columns);
    const float height = detector.spacing * static_cast<float>(detector.rows);
    const float head = height / 2 + 5;
    Picture picture =
        Develop(thorax.Shadow(view.direction, -width / 2, head, detector.spacing, detector.columns, detector.rows),
                detector.spacing, seed);
    const char* marker = view.direction == Thorax::Direction::FromBehind ? "R" : "L";
    DrawMarker(picture, marker, 14 / detector.spacing, 16 / detector.spacing, 14 / detector.spacing, 1);
    return picture;
}

void PutView(DcmDataset& dataset, const View& view) {
    Put(dataset, {
                     {DCM_StudyDescription, "Thorax PA and lateral"},
                     {DCM_BodyPartExamined, "CHEST"},
                     {DCM_ViewPosition, view.position},
                     {DCM_PatientOrientation, view.patientOrientation},
                     {DCM_KVP, "125"},
                     {DCM_ExposureTime, "8"},
                     {DCM_XRayTubeCurrent, "320"},
                     {DCM_DistanceSourceToDetector, "1800"},
                 });
}

std::unique_ptr<DcmDataset> MakeCr(const Examination& examination, const Thorax& thorax, const View& view) {
    const Detector cassette = Scaled({0.2f, 1760, 2140}, examination.matrix);
    auto dataset =
        MakeDataset(examination, {view.number, "CR", view.protocol, UID_ComputedRadiographyImageStorage, "CR1"}, 1);
    PutView(*dataset, view);
    Put(*dataset, {
                      {DCM_ImageType, "ORIGINAL\\PRIMARY"},
                      {DCM_ProtocolName, view.protocol},
                      {DCM_PlateType, "35 x 43 cm"},
                      {DCM_ImagerPixelSpacing, Decimals({cassette.spacing, cassette.spacing})},
                  });
    PutExposure(*dataset, Expose(thorax, view, cassette, examination.number), "MONOCHROME1");
    return dataset;
}

std::unique_ptr<DcmDataset> MakeDx(const Examination& examination, const Thorax& thorax, const View& view) {
    const Detector panel = Scaled({0.143f, 2448, 2992}, examination.matrix);
    auto dataset =
        MakeDataset(examination, {1, "DX", "Thorax", UID_DigitalXRayImageStorageForPresentation, "DX1"}, view.number);
    PutView(*dataset, view);
    PutCode(*dataset, DCM_ViewCodeSequence, view.code, "SRT", view.meaning);
    PutCode(*dataset, DCM_AnatomicRegionSequence, "T-D3000", "SRT", "Chest");
    Put(*dataset, {
                      {DCM_ImageType, "ORIGINAL\\PRIMARY\\"},
                      {DCM_ProtocolName, "THORAX"},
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
    Check(dataset->insertEmptyElement(DCM_AcquisitionContextSequence));
    PutExposure(*dataset, Expose(thorax, view, panel, examination.number), "MONOCHROME2");
    return dataset;
}

template <typename Maker>
Images BothViews(const Examination& examination, Maker make) {
    const auto thorax =
        std::make_shared<Thorax>(1, 3.0f + 1.5f * static_cast<float>(examination.number), Posture::Standing);
    Images images;
    for (const View& view : {frontal, lateral})
        images.push_back([=] { return make(examination, *thorax, view); });
    return images;
}

} // namespace

Images CrThorax(const Examination& examination) {
    return BothViews(examination, MakeCr);
}

Images DxThorax(const Examination& examination) {
    return BothViews(examination, MakeDx);
}

} // namespace samples
