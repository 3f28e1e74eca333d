#include "samples/Geometry.h"
#include "samples/Header.h"
#include "samples/Noise.h"

#include <algorithm>
#include <array>
#include <numbers>

namespace samples {

namespace {

constexpr int columns = 800, rows = 600;
constexpr float spacing = 0.33f;                  // millimetres between pixels
constexpr float probeRadius = 55;                 // of its curved face
constexpr float halfAngle = 0.52f;                // of the fan, in radians
constexpr float depth = 155;                      // that the beam reaches
constexpr float frameTime = 50;                   // milliseconds
constexpr float heartBeat = 850;                  // milliseconds
constexpr float probeColumn = 390, probeRow = 24; // where the middle of the probe's face lies

struct Colour {
    float red = 0;
    float green = 0;
    float blue = 0;
};

// A place below the skin: `across` from the middle of the probe, `down` from its face, and the same along the beam.
struct Place {
    float across;
    float down;
    float angle;
    float range;
};

Place PlaceAt(float column, float row) {
    const float across = (column - probeColumn) * spacing;
    const float down = (row - probeRow) * spacing;
    return {across, down, std::atan2(across, down + probeRadius), std::hypot(across, down + probeRadius) - probeRadius};
}

// Inside of the portal vein, which crosses the liver; other vessels are smaller.
float InsidePortalVein(const Place& place) {
    const Point point{place.across, place.down, 0};
    return std::max(InsideTube(point, {-62, 62, 0}, 4, {-12, 74, 0}, 6.5f),
                    InsideTube(point, {-12, 74, 0}, 6.5f, {34, 60, 0}, 5));
}

float InsideOtherVessels(const Place& place) {
    const Point point{place.across, place.down, 0};
    return std::max({InsideTube(point, {-44, 30, 0}, 1.5f, {-70, 108, 0}, 4.5f),
                     InsideTube(point, {-14, 22, 0}, 1.2f, {-46, 112, 0}, 4),
                     InsideTube(point, {12, 28, 0}, 1.5f, {20, 44, 0}, 2.2f)});
}

// How strongly the tissue sends the sound back; 1 is a wall of bone or gas.
float Echo(const Place& place) {
    const Point point{place.across, place.down, 0};
    float echo = 0.20f + 0.05f * Noise(place.across / 9, place.down / 9);
    const float muscle = 16 - place.down + 2 * Noise(place.across / 30, 4.1f);
    echo = Mix(
        echo,
        0.13f + 0.35f * Step(0.9f, 0.1f, std::fabs(std::remainder(place.down + Noise(place.across / 9, 1.7f), 5.5f))),
        Step(-0.5f, 0.5f, muscle));

    for (const float vessel : {InsidePortalVein(place), InsideOtherVessels(place) - 0.5f}) {
        echo = Mix(echo, 0.4f, Step(-1.6f, -0.6f, vessel));
        echo = Mix(echo, 0.004f, Step(-0.3f, 0.5f, vessel));
    }

    const float kidney = InsideEllipsoid(point, {42, 92, 0}, {42, 21, 21});
    const float sinus =
        InsideEllipsoid(point, {42, 92, 0}, {28, 9, 9}) + 2.5f * Noise(place.across / 5, place.down / 5);
    const float pyramid = 3.5f - std::hypot(std::remainder(place.across - 40, 13.0f), std::fabs(place.down - 92) - 12);
    echo = Mix(echo, 0.5f, Step(-1.4f, -0.4f, kidney));
    echo = Mix(echo, 0.12f, Step(-0.3f, 0.3f, kidney));
    echo = Mix(echo, 0.07f, Step(-1.5f, 1.5f, std::min(kidney, pyramid)));
    echo = Mix(echo, 0.5f, Step(-1, 1, sinus));

    // The diaphragm is a bright arc, behind it there is little but its echo.
    const float diaphragm = 158 - std::hypot(place.across - 14, place.down + 22);
    echo = Mix(echo, 0.07f, Step(0, -2, diaphragm));
    return Mix(echo, 1, Step(1.6f, 0.4f, std::fabs(diaphragm)) * Step(70, 30, place.across));
}

// Sound waves from many small scatterers add up or cancel out; the farther away, the wider the grains.
float Speckle(const Place& place, float frame) {
    const float across = place.angle * 62, along = place.range * 0.95f;
    const float real = Noise(across, along, frame) + 0.4f * Noise(across * 1.7f, along * 1.6f, frame + 31);
    const float imaginary =
        Noise(across + 57, along, frame + 77) + 0.4f * Noise(across * 1.7f, along * 1.6f + 91, frame);
    return std::hypot(real, imaginary) * 2.4f + 0.06f;
}

bool InColourBox(const Place& place, float margin) {
    return std::fabs(place.angle + 0.09f) < 0.21f + margin / 130 && std::fabs(place.range - 72) < 21 + margin;
}

// Towards the probe red to yellow, away from it blue to cyan
Colour FlowColour(float velocity) {
    const float speed = std::min(1.0f, std::fabs(velocity));
    const Colour towards{0.35f + 0.65f * speed, std::max(0.0f, 1.6f * speed - 0.7f), 0};
    return velocity > 0 ? towards : Colour{towards.blue, towards.green, towards.red};
}

Colour PixelAt(float column, float row, int frame) {
    const float time = static_cast<float>(frame) * frameTime;
    Place place = PlaceAt(column, row);
    if (std::fabs(place.angle) > halfAngle || place.range < 0 || place.range > depth)
        return {};
    const bool inBox = InColourBox(place, 0);
    if (InColourBox(place, 0.5f) && !inBox)
        return {0.1f, 0.8f, 0.3f};

    // Breathing moves everything below the skin a little.
    place.down += 1.5f * std::sin(time / 700) * Step(12, 30, place.down);
    // Nothing in the body is straight.
    const float bend = 4 * Step(12, 30, place.down);
    const float across = place.across;
    place.across += bend * Fractal(across / 24, place.down / 24, 0, 2);
    place.down += bend * Fractal(across / 24 + 9, place.down / 24, 0, 2);
    const float vein = InsidePortalVein(place);
    if (inBox && vein > 0.3f) {
        const float pulse = 0.55f + 0.25f * std::sin(2 * std::numbers::pi_v<float> * time / heartBeat);
        const float profile = Step(0, 5, vein) * 0.7f + 0.3f;
        const float direction = Mix(1, -1, Step(-22, 0, place.across)); // the vein bends away from the beam
        const float velocity = direction * profile * pulse + 0.12f * Noise(place.across / 2, place.down / 2, time / 90);
        return FlowColour(velocity);
    }
    const float echo = Echo(place) * Speckle(place, time / 1200);
    const float grey = std::clamp(0.84f + 0.2f * std::log(echo + 0.006f), 0.0f, 1.0f);
    return {grey, grey, grey};
}

// The scales beside the fan: grey values, flow colours, and a tick for each centimetre of depth
Colour ScaleAt(float column, float row) {
    if (column > 20 && column < 34 && row > 40 && row < 200) {
        const float grey = 1 - (row - 40) / 160;
        return {grey, grey, grey};
    }
    if (column > 44 && column < 58 && row > 40 && row < 200)
        return std::fabs(row - 120) < 4 ? Colour{} : FlowColour((120 - row) / 80);
    const float centimetres = (row - probeRow) * spacing / 10;
    const float tick = std::fabs(centimetres - std::round(centimetres)) * 10 / spacing;
    const bool fifth = static_cast<int>(std::round(centimetres)) % 5 == 0;
    if (centimetres > -0.1f && centimetres * 10 < depth + 1 && tick < 0.8f && column > (fifth ? 762 : 768) &&
        column < 776)
        return {0.8f, 0.8f, 0.8f};
    return {};
}

void PutRegion(DcmDataset& dataset, float scale) {
    DcmItem* region = nullptr;
    Check(dataset.findOrCreateSequenceItem(DCM_SequenceOfUltrasoundRegions, region, -2));
    const auto pixel = [&](float place) { return static_cast<Uint32>(std::max(0.0f, place * scale)); };
    Check(region->putAndInsertUint16(DCM_RegionSpatialFormat, 1)); // two-dimensional
    Check(region->putAndInsertUint16(DCM_RegionDataType, 1));      // tissue
    Check(region->putAndInsertUint32(DCM_RegionFlags, 0));
    Check(region->putAndInsertUint32(DCM_RegionLocationMinX0, pixel(80)));
    Check(region->putAndInsertUint32(DCM_RegionLocationMinY0, 0));
    Check(region->putAndInsertUint32(DCM_RegionLocationMaxX1, pixel(750)));
    Check(region->putAndInsertUint32(DCM_RegionLocationMaxY1, pixel(rows) - 1));
    Check(region->putAndInsertUint16(DCM_PhysicalUnitsXDirection, 3)); // centimetres
    Check(region->putAndInsertUint16(DCM_PhysicalUnitsYDirection, 3));
    Check(region->putAndInsertFloat64(DCM_PhysicalDeltaX, spacing / scale / 10));
    Check(region->putAndInsertFloat64(DCM_PhysicalDeltaY, spacing / scale / 10));
}

std::unique_ptr<DcmDataset> MakeMovie(const Examination& examination) {
    const int frames = examination.images ? examination.images : 24;
    const float scale = examination.matrix ? static_cast<float>(examination.matrix) / columns : 1;
    const PixelFormat format{static_cast<int>(columns * scale), static_cast<int>(rows * scale), 8, "RGB"};
    std::vector<std::uint8_t> pixels;
    for (int frame = 0; frame < frames; ++frame)
        for (int row = 0; row < format.rows; ++row)
            for (int column = 0; column < format.columns; ++column) {
                const float x = static_cast<float>(column) / scale, y = static_cast<float>(row) / scale;
                const Colour colour = x < 70 || x > 755 ? ScaleAt(x, y) : PixelAt(x, y, frame);
                for (const float value : {colour.red, colour.green, colour.blue})
                    pixels.push_back(static_cast<std::uint8_t>(std::lround(value * 255)));
            }

    auto dataset =
        MakeDataset(examination, {1, "US", "Liver and right kidney", UID_UltrasoundMultiframeImageStorage, "US1"}, 1);
    Put(*dataset, {
                      {DCM_ImageType, "ORIGINAL\\PRIMARY\\ABDOMINAL\\0011"}, // with colour flow
                      {DCM_StudyDescription, "Ultrasound of the abdomen"},
                      {DCM_ProtocolName, "ABDOMEN"},
                      {DCM_BodyPartExamined, "ABDOMEN"},
                      {DCM_PatientOrientation, ""},
                      {DCM_NumberOfFrames, std::to_string(frames)},
                      {DCM_FrameTime, Decimal(frameTime)},
                      {DCM_CineRate, "20"},
                      {DCM_RecommendedDisplayFrameRate, "20"},
                      {DCM_LossyImageCompression, "00"},
                      {DCM_TransducerType, "CURVED LINEAR"},
                  });
    Check(dataset->putAndInsertTagKey(DCM_FrameIncrementPointer, DCM_FrameTime));
    PutRegion(*dataset, scale);
    PutPixels(*dataset, format, pixels);
    return dataset;
}

} // namespace

Images Ultrasound(const Examination& examination) {
    return {[=] { return MakeMovie(examination); }};
}

} // namespace samples
