#include "samples/Geometry.h"
#include "samples/Marker.h"
#include "samples/Noise.h"
#include "samples/Radiograph.h"

namespace samples {

namespace {

// Seen from the front, in millimetres at the level of the hips: x to the patient's left, y to his feet, from the middle
// between the femoral heads. z is unused.
constexpr float detectorTop = -172;
constexpr float magnification = 1.15f; // of the hips on the detector

constexpr Point headCentre{92, 0};
constexpr float headRadius = 23.5f;

// A tapering piece. Pieces of one bone grow together.
struct Piece {
    Point a;
    float radiusA;
    Point b;
    float radiusB;
};

struct Bone {
    std::vector<Piece> pieces;
    float halfThickness; // from front to back
    float cortex;        // how thick its hard shell is
    float socket = 0;    // radius of its hollow for the femoral head
};

// Those of the left side; the right one mirrors them.
const Bone hipBone{{
                       {{62, -112}, 16, {104, -112}, 38},
                       {{104, -112}, 38, {112, -72}, 30},
                       {{112, -72}, 30, {102, -40}, 20},
                       {{62, -112}, 16, {70, -70}, 14},
                       {{70, -70}, 14, {86, -36}, 16},
                       {{100, -38}, 22, {74, -12}, 14},
                       {{74, -12}, 13, {76, 26}, 12},
                       {{76, 26}, 12, {66, 62}, 13},
                       {{64, 68}, 10, {16, 50}, 6},
                       {{72, -4}, 11, {40, 14}, 7},
                       {{40, 14}, 7, {12, 27}, 8},
                       {{11, 27}, 8, {11, 50}, 7},
                   },
                   9,
                   2.5f,
                   27};
const Bone crest{{{{70, -124}, 2, {82, -139}, 3},
                  {{82, -139}, 3, {104, -147}, 3},
                  {{104, -147}, 3, {127, -139}, 3},
                  {{127, -139}, 3, {139, -114}, 3},
                  {{139, -114}, 3, {136, -96}, 2}},
                 6,
                 2};
const Bone backOfSocket{{{{80, -16}, 21, {72, 16}, 18}}, 2, 0.8f}; // behind the femoral head
const Bone pelvicRim{
    {{{50, -78}, 1, {66, -42}, 1.2f}, {{66, -42}, 1.2f, {60, -8}, 1.2f}, {{60, -8}, 1.2f, {14, 19}, 1}}, 5, 1};
const Bone sacrum{
    {{{-14, -104}, 32, {14, -104}, 32}, {{0, -96}, 36, {0, -52}, 16}, {{0, -52}, 16, {0, -28}, 6}}, 16, 2};
const std::vector<Bone> vertebrae{
    {{{{-17, -146}, 11, {17, -146}, 11}}, 17, 1.5f},
    {{{{-17, -177}, 11, {17, -177}, 11}}, 17, 1.5f},
    {{{{26, -150}, 4, {46, -153}, 3}, {{26, -181}, 4, {48, -184}, 3}}, 4, 1.5f},
    {{{{-26, -150}, 4, {-46, -153}, 3}, {{-26, -181}, 4, {-48, -184}, 3}}, 4, 1.5f},
    {{{{0, -150}, 3, {0, -137}, 4}, {{0, -181}, 3, {0, -168}, 4}}, 5, 1.5f},
};

// Its axis runs 45 mm beside the centre of the head.
constexpr Point shaftTop{134.5f, 74}, shaftEnd{129, 230};

// `raised` lifts all below the neck, so that this leg is that much shorter.
Bone MakeFemur(float raised, bool hasHead) {
    const auto up = [=](float x, float y) { return Point{x, y - raised}; };
    Bone femur{{
                   {up(131, 26), 18, up(136, 46), 19},
                   {up(136, 46), 19, up(shaftTop.x, shaftTop.y), 15.5f},
                   {up(shaftTop.x, shaftTop.y), 15.5f, up(shaftEnd.x, shaftEnd.y), 14},
                   {up(142, 10), 9, up(148, 26), 11},
                   {up(120, 62), 6, up(122, 74), 6},
               },
               15,
               4};
    if (hasHead) {
        femur.pieces.push_back({headCentre, headRadius, headCentre + Point{0.1f, 0.1f}, headRadius});
        femur.pieces.push_back({{104, 7}, 15, up(128, 26), 17});
    }
    return femur;
}

float Inside(const Bone& bone, Point place) {
    float inside = -100;
    for (const auto& [a, radiusA, b, radiusB] : bone.pieces) {
        constexpr float seam = 5; // over which pieces grow together
        const float piece = InsideTube(place, a, radiusA, b, radiusB);
        const float share = std::clamp(0.5f + 0.5f * (piece - inside) / seam, 0.0f, 1.0f);
        inside = Mix(inside, piece, share) + seam * share * (1 - share);
    }
    return bone.socket > 0 ? std::min(inside, Length(place - headCentre) - bone.socket) : inside;
}

// Of a ray through something round, so far from its edge
float Chord(float inside, float halfThickness) {
    const float fromMiddle = 1 - std::clamp(inside / halfThickness, 0.0f, 1.0f);
    return 2 * halfThickness * std::sqrt(1 - fromMiddle * fromMiddle);
}

// Millimetres of water that stop as much as the bone does beyond the flesh it displaces
float BoneShadow(const Bone& bone, Point place) {
    const float inside = Inside(bone, place);
    if (inside <= 0)
        return 0;
    const float all = Chord(inside, bone.halfThickness);
    const float marrow = inside > bone.cortex ? Chord(inside - bone.cortex, bone.halfThickness - bone.cortex) : 0;
    const float beams = 1 + 0.25f * Fractal(place.x / 2.5f, place.y / 2.5f, bone.halfThickness, 2);
    return 2.4f * (all - marrow) + 0.8f * marrow * beams;
}

float NerveHoles(Point place) {
    float depth = 0;
    for (int hole = 0; hole < 4; ++hole) {
        const auto number = static_cast<float>(hole);
        depth += Chord(4.5f - 0.4f * number - Length(place - Point{19 - 3 * number, -102 + 15 * number}), 4.5f);
    }
    return 1.2f * depth;
}

float FleshShadow(Point place) {
    const float trunk = Chord(178 + 14 * Step(-60, 20, place.y) - std::fabs(place.x), 178) * 100 / 178;
    const float thigh = Chord(88 - std::fabs(std::fabs(place.x) - 96), 88) * 85 / 88;
    const float texture = 5 * Fractal(place.x / 40, place.y / 40, 3, 4);
    const float gas = 26 * Step(0.2f, 0.5f, Noise(place.x / 24 + 3, place.y / 20)) * Step(-20, -60, place.y) *
                      Step(110, 70, std::fabs(place.x));
    return std::max(0.0f, Mix(trunk, thigh, Step(45, 95, place.y)) + texture - gas);
}

// Prostheses

enum class Hip { Own, MetalBackedCup, PolyethyleneCup };

constexpr float cupRadius = 27, shellThickness = 4, ballRadius = 14;
constexpr Point dome{-0.70711f, -0.70711f}, opening{0.70711f, -0.70711f}; // where they point from the middle of the cup

// How far the ball has worn its way into the cup
Point GetWear(Hip hip) {
    return hip == Hip::MetalBackedCup ? Point{0.6f, -2.4f} : Point{-0.4f, -3.2f};
}

// Ball, neck and stem, in millimetres of metal
float MetalInFemur(Hip hip, Point place) {
    const Point ball = headCentre + GetWear(hip);
    const float stem =
        std::max({InsideTube(place, ball, 6, {124, 27}, 7), InsideTube(place, {125, 27}, 10, {134, 62}, 8.5f),
                  InsideTube(place, {134, 62}, 8.5f, {131.5f, 165}, 4.5f)});
    return std::max(Chord(ballRadius - Length(place - ball), ballRadius), Chord(stem, 7));
}

// The shell is half a hollow ball; of a cup without one a ring of wire shows.
float MetalInCup(Hip hip, Point place) {
    const Point offset = place - headCentre;
    const float fromMiddle = Length(offset);
    if (hip == Hip::MetalBackedCup) {
        constexpr float inner = cupRadius - shellThickness;
        const float shell = Chord(cupRadius - fromMiddle, cupRadius) - Chord(inner - fromMiddle, inner);
        return shell * Step(-0.1f, 0.1f, Dot(offset, dome));
    }
    constexpr float length = 24, width = 7, wire = 0.6f;
    const float along = Dot(offset, opening) / length, across = Dot(offset, dome) / width;
    const float radius = std::hypot(along, across);
    const float slope = std::hypot(along / length, across / width) / std::max(radius, 0.01f);
    return Chord(wire - std::fabs(radius - 1) / slope, wire);
}

// The image

struct Pelvis {
    Hip right;
    Hip left;
    float leftLegShorter; // millimetres
};

class Shadow {
public:
    explicit Shadow(const Pelvis& pelvis)
        : pelvis(pelvis),
          rightFemur(MakeFemur(0, pelvis.right == Hip::Own)),
          leftFemur(MakeFemur(pelvis.leftLegShorter, pelvis.left == Hip::Own)) {}

    float At(Point place) const {
        const bool isLeft = place.x > 0;
        const Point side{std::fabs(place.x), place.y};
        float water = FleshShadow(place) + BoneShadow(hipBone, side) + BoneShadow(crest, side) +
                      BoneShadow(backOfSocket, side) + BoneShadow(pelvicRim, side) +
                      BoneShadow(isLeft ? leftFemur : rightFemur, side);
        if (side.x < 55 && place.y < -20)
            water += BoneShadow(sacrum, place) - NerveHoles(side);
        if (side.x < 55 && place.y < -125)
            for (const Bone& vertebra : vertebrae)
                water += BoneShadow(vertebra, place);
        const Hip hip = isLeft ? pelvis.left : pelvis.right;
        if (hip != Hip::Own)
            water += 12 * std::min(14.0f, MetalInFemur(hip, side)) + 12 * std::min(8.0f, MetalInCup(hip, side));
        return water;
    }

private:
    const Pelvis pelvis;
    const Bone rightFemur, leftFemur;
};

std::unique_ptr<DcmDataset> MakePelvis(const Examination& examination, const Pelvis& pelvis) {
    const Detector panel = Scaled({0.143f, 2992, 2448}, examination.matrix);
    const float spacing = panel.spacing / magnification;
    const float left = -spacing * static_cast<float>(panel.columns - 1) / 2;
    const Shadow shadow(pelvis);
    Picture water(panel.columns, panel.rows);
    for (int row = 0; row < panel.rows; ++row)
        for (int column = 0; column < panel.columns; ++column)
            water.At(column, row) = shadow.At(
                {left + static_cast<float>(column) * spacing, detectorTop + static_cast<float>(row) * spacing});
    Picture picture = Develop(std::move(water), spacing, examination.number);
    DrawMarker(picture, "R", 12 / spacing, 14 / spacing, 12 / spacing, 1);

    auto dataset = MakeDataset(examination, {1, "DX", "Pelvis", UID_DigitalXRayImageStorageForPresentation, "DX1"}, 1);
    Put(*dataset, {
                      {DCM_StudyDescription, "Pelvis AP"},
                      {DCM_ProtocolName, "PELVIS AP"},
                      {DCM_BodyPartExamined, "PELVIS"},
                      {DCM_ViewPosition, "AP"},
                      {DCM_PatientOrientation, "L\\F"},
                      {DCM_KVP, "75"},
                      {DCM_ExposureTime, "40"},
                      {DCM_XRayTubeCurrent, "400"},
                      {DCM_DistanceSourceToDetector, "1150"},
                      {DCM_PixelSpacing, Decimals({spacing, spacing})},
                      {DCM_PixelSpacingCalibrationType, "GEOMETRY"},
                      {DCM_PixelSpacingCalibrationDescription, "Hips 150 mm above the detector"},
                  });
    PutCode(*dataset, DCM_ViewCodeSequence, "R-10206", "SRT", "antero-posterior");
    PutCode(*dataset, DCM_AnatomicRegionSequence, "T-D6000", "SRT", "Pelvis");
    PutDigitalDetector(*dataset, panel);
    PutExposure(*dataset, picture, "MONOCHROME2");
    return dataset;
}

} // namespace

Images DxPelvis(const Examination& examination) {
    return {[=] { return MakePelvis(examination, {Hip::Own, Hip::Own, 8}); }};
}

Images DxWornHips(const Examination& examination) {
    return {[=] { return MakePelvis(examination, {Hip::MetalBackedCup, Hip::PolyethyleneCup, 0}); }};
}

} // namespace samples
