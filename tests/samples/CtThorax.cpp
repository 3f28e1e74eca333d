#include "samples/Header.h"
#include "samples/Noise.h"
#include "samples/Thorax.h"

#include <algorithm>
#include <cmath>

namespace samples {

namespace {

constexpr float top = 138, bottom = -160; // of the scanned range, in millimetres
constexpr float fieldOfView = 420;
constexpr int intercept = -1024;

void PutScan(DcmDataset& dataset, const Examination& examination) {
    Put(dataset, {
                     {DCM_FrameOfReferenceUID, FrameOfReference(examination)},
                     {DCM_PositionReferenceIndicator, "SN"},
                     {DCM_StudyDescription, "CT thorax with contrast"},
                     {DCM_ProtocolName, "THORAX VENOUS"},
                     {DCM_BodyPartExamined, "CHEST"},
                     {DCM_PatientPosition, "HFS"},
                     {DCM_KVP, "120"},
                     {DCM_XRayTubeCurrent, "180"},
                     {DCM_ExposureTime, "500"},
                     {DCM_GantryDetectorTilt, "0"},
                     {DCM_RescaleIntercept, std::to_string(intercept)},
                     {DCM_RescaleSlope, "1"},
                     {DCM_RescaleType, "HU"},
                 });
}

void PutHounsfield(DcmDataset& dataset, const Picture& densities, float noise, int seed) {
    std::vector<std::uint16_t> pixels(densities.pixels.size());
    for (int row = 0, index = 0; row < densities.rows; ++row)
        for (int column = 0; column < densities.columns; ++column, ++index) {
            // A scanner's noise is soft: neighbours share some of it.
            const float grain = Grain(column, row, seed) + 0.8f * Grain(column / 2, row / 2, seed + 1);
            const float density = densities.At(column, row) + noise * grain;
            pixels[static_cast<std::size_t>(index)] =
                static_cast<std::uint16_t>(std::clamp(std::lround(density) - intercept, 0L, 4095L));
        }
    PutPixels(dataset, {densities.columns, densities.rows, 12}, pixels);
}

std::unique_ptr<DcmDataset> MakeLocalizer(const Examination& examination, const Thorax& thorax) {
    const int matrix = examination.matrix ? examination.matrix : 512;
    const float spacing = 440.0f / static_cast<float>(matrix);
    const float left = -220 + spacing / 2, head = 220 - spacing / 2;
    auto dataset = MakeDataset(examination, {1, "CT", "Localizer", UID_CTImageStorage, "CT1"}, 1);
    PutScan(*dataset, examination);
    Put(*dataset, {
                      {DCM_ImageType, "ORIGINAL\\PRIMARY\\LOCALIZER"},
                      {DCM_ImagePositionPatient, Decimals({left, 0, head})},
                      {DCM_ImageOrientationPatient, "1\\0\\0\\0\\0\\-1"},
                      {DCM_PixelSpacing, Decimals({spacing, spacing})},
                      {DCM_SliceThickness, ""},
                      {DCM_WindowCenter, "150"},
                      {DCM_WindowWidth, "900"},
                  });
    Picture shadow = thorax.Shadow(Thorax::Direction::FromBehind, left, head, spacing, matrix, matrix);
    const Picture surroundings = shadow.Blurred(40 / spacing);
    for (std::size_t index = 0; index < shadow.pixels.size(); ++index)
        shadow.pixels[index] = shadow.pixels[index] * 4.5f - surroundings.pixels[index] * 1.8f - 350;
    PutHounsfield(*dataset, shadow, 6, 0);
    return dataset;
}

std::unique_ptr<DcmDataset> MakeSlice(const Examination& examination, const Thorax& thorax, int number, int count) {
    const int matrix = examination.matrix ? examination.matrix : 512;
    const float spacing = fieldOfView / static_cast<float>(matrix);
    const float corner = (spacing - fieldOfView) / 2;
    const float distance = (top - bottom) / static_cast<float>(count);
    const float z = top - distance * static_cast<float>(number - 1);
    auto dataset = MakeDataset(examination, {2, "CT", "Thorax venous, soft tissue", UID_CTImageStorage, "CT1"}, number);
    PutScan(*dataset, examination);
    Put(*dataset, {
                      {DCM_ImageType, "ORIGINAL\\PRIMARY\\AXIAL"},
                      {DCM_ImagePositionPatient, Decimals({corner, corner, z})},
                      {DCM_ImageOrientationPatient, "1\\0\\0\\0\\1\\0"},
                      {DCM_SliceLocation, Decimal(z)},
                      {DCM_PixelSpacing, Decimals({spacing, spacing})},
                      {DCM_SliceThickness, Decimal(distance)},
                      {DCM_SpacingBetweenSlices, Decimal(distance)},
                      {DCM_ConvolutionKernel, "STANDARD"},
                      {DCM_ContrastBolusAgent, "Iodine"},
                      {DCM_WindowCenter, "40\\-600"},
                      {DCM_WindowWidth, "400\\1500"},
                      {DCM_WindowCenterWidthExplanation, "SOFT TISSUE\\LUNG"},
                  });
    PutHounsfield(*dataset, thorax.Slice(z, corner, corner, spacing, matrix), 8, number);
    return dataset;
}

} // namespace

Images CtThorax(const Examination& examination) {
    const auto thorax =
        std::make_shared<Thorax>(1, 3.0f + 1.5f * static_cast<float>(examination.number), Posture::Lying);
    Images images{[=] { return MakeLocalizer(examination, *thorax); }};
    const int count = examination.images ? examination.images : 150;
    for (int number = 1; number <= count; ++number)
        images.push_back([=] { return MakeSlice(examination, *thorax, number, count); });
    return images;
}

} // namespace samples
