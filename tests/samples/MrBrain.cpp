#include "samples/Brain.h"
#include "samples/Header.h"
#include "samples/Noise.h"
#include "samples/Picture.h"

#include <algorithm>
#include <array>

namespace samples {

namespace {

struct Plane {
    Point right; // where a row leads
    Point down;
    Point across; // from the first slice to the next
    Point middle; // of the slices
    int slices;
    float distance;
};

constexpr Plane sagittal{{0, 1, 0}, {0, 0, -1}, {-1, 0, 0}, {0, 0, -8}, 20, 6};
constexpr Plane axial{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 4}, 24, 6};

struct Sequence {
    int number;
    const char* description;
    Contrast contrast;
    const Plane& plane;
    const char* scanningSequence;
    const char* variant;
    const char* repetitionTime; // milliseconds
    const char* echoTime;
    const char* inversionTime;
    const char* windowCentre;
    const char* windowWidth;
};

constexpr std::array sequences{
    Sequence{1, "T1 SE sag", Contrast::T1, sagittal, "SE", "NONE", "500", "12", "", "500", "1000"},
    Sequence{2, "T1 SE ax", Contrast::T1, axial, "SE", "NONE", "500", "12", "", "500", "900"},
    Sequence{3, "T2 TSE ax", Contrast::T2, axial, "SE", "SK", "4500", "102", "", "750", "1500"},
    Sequence{4, "FLAIR ax", Contrast::Flair, axial, "SE\\IR", "SK", "9000", "120", "2500", "550", "1000"},
};

constexpr float fieldOfView = 240;

std::vector<std::uint16_t> Scan(const Sequence& sequence, Point corner, float spacing, int matrix, int seed,
                                int spots) {
    std::vector<std::uint16_t> pixels;
    for (int row = 0; row < matrix; ++row)
        for (int column = 0; column < matrix; ++column) {
            const Point place = corner + sequence.plane.right * (static_cast<float>(column) * spacing) +
                                sequence.plane.down * (static_cast<float>(row) * spacing);
            // The coils hear what is near them a little better.
            const float coils = 0.92f + Length(place) / 900;
            const float signal = BrainSignal(place, sequence.contrast, spots) * coils;
            constexpr float noise = 14;
            const float value =
                std::hypot(signal + noise * Grain(column, row, seed), noise * Grain(row, column, -seed));
            pixels.push_back(static_cast<std::uint16_t>(std::min(4095.0f, value)));
        }
    return pixels;
}

std::unique_ptr<DcmDataset> MakeSlice(const Examination& examination, const Sequence& sequence, int number, int count) {
    const Plane& plane = sequence.plane;
    const int matrix = examination.matrix ? examination.matrix : 320;
    const float spacing = fieldOfView / static_cast<float>(matrix);
    const float distance = plane.distance * static_cast<float>(plane.slices) / static_cast<float>(count);
    const float offset = (static_cast<float>(number) - static_cast<float>(count + 1) / 2) * distance;
    const float half = (fieldOfView - spacing) / 2;
    const Point corner = plane.middle + plane.across * offset - plane.right * half - plane.down * half;

    auto dataset =
        MakeDataset(examination, {sequence.number, "MR", sequence.description, UID_MRImageStorage, "MR1"}, number);
    Put(*dataset, {
                      {DCM_ImageType, "ORIGINAL\\PRIMARY\\OTHER"},
                      {DCM_StudyDescription, "MR brain"},
                      {DCM_ProtocolName, sequence.description},
                      {DCM_BodyPartExamined, "HEAD"},
                      {DCM_PatientPosition, "HFS"},
                      {DCM_FrameOfReferenceUID, FrameOfReference(examination)},
                      {DCM_PositionReferenceIndicator, ""},
                      {DCM_ScanningSequence, sequence.scanningSequence},
                      {DCM_SequenceVariant, sequence.variant},
                      {DCM_ScanOptions, ""},
                      {DCM_MRAcquisitionType, "2D"},
                      {DCM_MagneticFieldStrength, "1.5"},
                      {DCM_RepetitionTime, sequence.repetitionTime},
                      {DCM_EchoTime, sequence.echoTime},
                      {DCM_EchoTrainLength, "1"},
                      {DCM_FlipAngle, "90"},
                      {DCM_ImagePositionPatient, Decimals({corner.x, corner.y, corner.z})},
                      {DCM_ImageOrientationPatient, Decimals({plane.right.x, plane.right.y, plane.right.z, plane.down.x,
                                                              plane.down.y, plane.down.z})},
                      {DCM_SliceLocation, Decimal(Dot(corner, plane.across))},
                      {DCM_PixelSpacing, Decimals({spacing, spacing})},
                      {DCM_SliceThickness, Decimal(distance * 5 / 6)},
                      {DCM_SpacingBetweenSlices, Decimal(distance)},
                      {DCM_WindowCenter, sequence.windowCentre},
                      {DCM_WindowWidth, sequence.windowWidth},
                  });
    if (*sequence.inversionTime)
        Put(*dataset, {{DCM_InversionTime, sequence.inversionTime}});
    const auto pixels =
        Scan(sequence, corner, spacing, matrix, number + 100 * sequence.number, 2 + 3 * examination.number);
    PutPixels(*dataset, {matrix, matrix, 12}, pixels);
    return dataset;
}

} // namespace

Images MrBrain(const Examination& examination) {
    Images images;
    for (const Sequence& sequence : sequences) {
        const int count = examination.images ? examination.images : sequence.plane.slices;
        for (int number = 1; number <= count; ++number)
            images.push_back([=, &sequence] { return MakeSlice(examination, sequence, number, count); });
    }
    return images;
}

} // namespace samples
