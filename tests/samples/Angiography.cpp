#include "samples/Geometry.h"
#include "samples/Header.h"
#include "samples/Noise.h"
#include "samples/Picture.h"

#include <algorithm>
#include <numbers>

namespace samples {

namespace {

constexpr int matrixOfDetector = 512;
constexpr float frameTime = 1000.0f / 15;
constexpr float heartBeat = 900; // milliseconds

// Places are shares of the image's width: x to the right, y down. z is unused.
struct Vessel {
    std::vector<Point> course;
    float startWidth; // half of it
    float endWidth;
    float way;       // from the catheter to its start
    float narrowing; // share of its length where it is narrowed; 0: nowhere
};

// The left coronary artery with its two main branches and theirs
const std::vector<Vessel> coronaries{
    {{{0.355f, 0.235f}, {0.39f, 0.25f}, {0.43f, 0.27f}}, 0.0085f, 0.008f, 0, 0},
    {{{0.43f, 0.27f}, {0.54f, 0.245f}, {0.67f, 0.31f}, {0.775f, 0.44f}, {0.84f, 0.6f}, {0.845f, 0.74f}, {0.79f, 0.81f}},
     0.0072f,
     0.0018f,
     0.08f,
     0.24f},
    {{{0.59f, 0.262f}, {0.68f, 0.4f}, {0.725f, 0.54f}, {0.735f, 0.66f}}, 0.0045f, 0.0012f, 0.26f, 0},
    {{{0.735f, 0.385f}, {0.775f, 0.53f}, {0.785f, 0.65f}}, 0.0035f, 0.001f, 0.45f, 0},
    {{{0.55f, 0.248f}, {0.575f, 0.33f}, {0.58f, 0.42f}}, 0.002f, 0.0008f, 0.22f, 0},
    {{{0.64f, 0.29f}, {0.64f, 0.38f}, {0.655f, 0.47f}}, 0.002f, 0.0008f, 0.32f, 0},
    {{{0.43f, 0.27f}, {0.425f, 0.37f}, {0.4f, 0.49f}, {0.425f, 0.62f}, {0.49f, 0.72f}}, 0.0065f, 0.0018f, 0.08f, 0},
    {{{0.42f, 0.4f}, {0.5f, 0.5f}, {0.575f, 0.62f}, {0.61f, 0.74f}}, 0.0048f, 0.0012f, 0.22f, 0},
    {{{0.402f, 0.51f}, {0.47f, 0.6f}, {0.53f, 0.7f}, {0.55f, 0.8f}}, 0.0038f, 0.0011f, 0.33f, 0},
};

const Vessel catheter{
    {{0.22f, -0.02f}, {0.215f, 0.12f}, {0.23f, 0.25f}, {0.28f, 0.285f}, {0.325f, 0.25f}, {0.355f, 0.235f}},
    0.0055f,
    0.005f,
    0,
    0};

// A smooth line through all points of the course; `along` runs from 0 to 1.
Point OnCourse(const std::vector<Point>& course, float along) {
    const auto last = static_cast<int>(course.size()) - 1;
    const float place = along * static_cast<float>(last);
    const int index = std::min(static_cast<int>(place), last - 1);
    const float t = place - static_cast<float>(index);
    const auto at = [&](int corner) { return course[static_cast<std::size_t>(std::clamp(corner, 0, last))]; };
    const Point before = at(index - 1), a = at(index), b = at(index + 1), after = at(index + 2);
    return (a * 2 + (b - before) * t + (before * 2 - a * 5 + b * 4 - after) * (t * t) +
            (a * 3 - before - b * 3 + after) * (t * t * t)) *
           0.5f;
}

// Each beat pulls the arteries towards the middle of the heart and lets them go again.
Point Beating(Point place, float time) {
    const float phase = std::fmod(time / heartBeat, 1.0f);
    const float pull = 0.09f * Step(0, 0.3f, phase) * Step(0.75f, 0.4f, phase);
    const Point middle{0.52f, 0.45f, 0};
    const float held = Step(0.35f, 0.5f, place.x); // the root of the aorta hardly moves
    return place + (middle - place) * (pull * held) + Point{0, 0.015f * std::sin(time / 1400), 0};
}

// The injected dye reaches a place, stays for a while and is washed out.
float Dye(float way, float time) {
    const float arrival = 500 + 1300 * way;
    return Step(arrival, arrival + 260, time) * Step(arrival + 2600, arrival + 1500, time);
}

void AddVessel(Picture& shadow, const Vessel& vessel, float time, bool beats) {
    const auto size = static_cast<float>(shadow.columns);
    Point last = OnCourse(vessel.course, 0);
    float way = vessel.way;
    const int steps = static_cast<int>(vessel.course.size()) * 60;
    for (int step = 1; step <= steps; ++step) {
        const float along = static_cast<float>(step) / static_cast<float>(steps);
        Point place = OnCourse(vessel.course, along);
        const float length = Length(place - last);
        way += length;
        last = place;
        float width = Mix(vessel.startWidth, vessel.endWidth, along);
        if (vessel.narrowing > 0)
            width *= 1 - 0.7f * Step(0.05f, 0, std::fabs(along - vessel.narrowing));
        if (beats) {
            const float winding = 0.016f * along;
            place = Beating(place + Point{winding * Noise(way * 18, vessel.endWidth * 900),
                                          winding * Noise(way * 18, vessel.startWidth * 900 + 5), 0},
                            time);
        }
        const float dye = beats ? Dye(way, time) : 0.55f;
        shadow.AddDisc(place.x * size, place.y * size, width * size, width * size, dye * length * 110);
    }
}

// What stands still behind the heart: spine, ribs, the dome of the diaphragm, lung
Picture Background(int matrix) {
    Picture background(matrix, matrix);
    for (int row = 0; row < matrix; ++row)
        for (int column = 0; column < matrix; ++column) {
            const float x = static_cast<float>(column) / static_cast<float>(matrix);
            const float y = static_cast<float>(row) / static_cast<float>(matrix);
            const float heart = 1 - std::hypot((x - 0.55f) / 0.42f, (y - 0.5f) / 0.4f);
            const float level = std::fabs(std::remainder(y + 0.04f * x, 0.17f));
            const float spine =
                Step(0.1f, 0.075f, std::fabs(x - 0.13f + 0.02f * y)) * (0.8f + 0.4f * Step(0.012f, 0.02f, level));
            const float ribs = Step(0.024f, 0.015f, std::fabs(std::remainder(y - 0.35f * x + 0.25f * x * x, 0.19f)));
            const float dome = Step(0, 0.02f, y - 0.86f - 0.5f * Square(x - 0.6f));
            background.At(column, row) = 0.35f * Step(-0.05f, 0.25f, heart) + 0.4f * spine + 0.1f * ribs +
                                         0.55f * dome + 0.12f * Fractal(x * 7, y * 7, 0, 4);
        }
    return background;
}

std::unique_ptr<DcmDataset> MakeMovie(const Examination& examination) {
    const int frames = examination.images ? examination.images : 60;
    const int matrix = examination.matrix ? examination.matrix : matrixOfDetector;
    const float duration = 60 * frameTime; // however many frames show it
    const Picture background = Background(matrix);
    std::vector<std::uint8_t> pixels;
    for (int frame = 0; frame < frames; ++frame) {
        const float time = duration * static_cast<float>(frame) / static_cast<float>(frames);
        Picture shadow = background;
        AddVessel(shadow, catheter, time, false);
        for (const Vessel& vessel : coronaries)
            AddVessel(shadow, vessel, time, true);
        for (int row = 0; row < matrix; ++row)
            for (int column = 0; column < matrix; ++column) {
                const float light = 205 * std::exp(-0.75f * shadow.At(column, row)) + 4.5f * Grain(column, row, frame);
                pixels.push_back(static_cast<std::uint8_t>(std::clamp(light, 0.0f, 255.0f)));
            }
    }

    auto dataset =
        MakeDataset(examination, {1, "XA", "Left coronary artery RAO", UID_XRayAngiographicImageStorage, "XA1"}, 1);
    const double spacing = 0.3 * matrixOfDetector / matrix;
    Put(*dataset, {
                      {DCM_ImageType, "ORIGINAL\\PRIMARY\\SINGLE PLANE"},
                      {DCM_StudyDescription, "Coronary angiography"},
                      {DCM_ProtocolName, "LCA"},
                      {DCM_BodyPartExamined, "HEART"},
                      {DCM_PatientOrientation, ""},
                      {DCM_NumberOfFrames, std::to_string(frames)},
                      {DCM_FrameTime, Decimal(duration / static_cast<float>(frames))},
                      {DCM_CineRate, "15"},
                      {DCM_RecommendedDisplayFrameRate, "15"},
                      {DCM_PixelIntensityRelationship, "DISP"},
                      {DCM_LossyImageCompression, "00"},
                      {DCM_KVP, "80"},
                      {DCM_XRayTubeCurrent, "600"},
                      {DCM_ExposureTime, "8"},
                      {DCM_RadiationSetting, "GR"},
                      {DCM_PositionerMotion, "STATIC"},
                      {DCM_PositionerPrimaryAngle, "-30"},
                      {DCM_PositionerSecondaryAngle, "-20"},
                      {DCM_DistanceSourceToDetector, "1000"},
                      {DCM_DistanceSourceToPatient, "750"},
                      {DCM_ImagerPixelSpacing, Decimals({spacing, spacing})},
                      {DCM_ContrastBolusAgent, "Iodine"},
                      {DCM_WindowCenter, "128"},
                      {DCM_WindowWidth, "256"},
                  });
    Check(dataset->putAndInsertTagKey(DCM_FrameIncrementPointer, DCM_FrameTime));
    PutPixels(*dataset, {matrix, matrix, 8}, pixels);
    return dataset;
}

} // namespace

Images Angiography(const Examination& examination) {
    return {[=] { return MakeMovie(examination); }};
}

} // namespace samples
