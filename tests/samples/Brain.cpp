#include "samples/Brain.h"

#include "samples/Noise.h"

#include <array>

namespace samples {

namespace {

enum class Tissue { Air, Fat, Muscle, Bone, Marrow, Fluid, Grey, White, Nucleus, Spot };

// How bright each tissue is in T1, T2 and FLAIR images
constexpr std::array<std::array<float, 3>, 10> signals{{
    {8, 8, 8},
    {1150, 700, 600},
    {330, 260, 260},
    {40, 40, 40},
    {520, 300, 250},
    {170, 1500, 70},
    {470, 820, 620},
    {680, 560, 450},
    {540, 660, 540},
    {430, 1150, 1080},
}};

class Painter {
public:
    explicit Painter(Contrast contrast) : column(static_cast<std::size_t>(contrast)) {}

    // Where the place is inside by at least some of a pixel, the tissue covers what was there.
    void Cover(Tissue tissue, float inside) {
        signal = Mix(signal, signals[static_cast<std::size_t>(tissue)][column], Step(-0.5f, 0.5f, inside));
    }

    float signal = 8;

private:
    std::size_t column;
};

// Left and right are alike: most structures are given for the left half only.
Point Mirrored(Point point) {
    return {std::fabs(point.x), point.y, point.z};
}

// The roofs of the orbits bulge into a thin floor.
float AboveFrontalFloor(Point point) {
    const float bulge = Step(22, 0, std::fabs(std::fabs(point.x) - 28)) * Step(-20, -50, point.y);
    return point.z + 18 + 0.13f * point.y - 5 * bulge;
}

// The floor of the skull steps down from the eyes to the neck.
float InsideSkull(Point point) {
    const Point side = Mirrored(point);
    return std::max(
        {std::min(InsideEllipsoid(point, {}, {70, 88, 74}), 2.5f * AboveFrontalFloor(point)),
         InsideEllipsoid(side, {41, -7, -26}, {28, 46, 25}), InsideEllipsoid(point, {0, 42, -38}, {57, 36, 34}),
         InsideTube(point, {0, 8, -10}, 24, {0, 14, -40}, 22), InsideTube(point, {0, 20, -46}, 14, {0, 34, -140}, 9)});
}

float InsideHemispheres(Point point) {
    return InsideEllipsoid(point, {}, {67, 85, 70});
}

float InsideTemporalLobe(Point point) {
    return InsideEllipsoid(Mirrored(point), {40, -8, -26}, {24, 42, 20});
}

float InsideVentricles(Point point) {
    const Point side = Mirrored(point);
    const float lateral = std::max(
        {InsideTube(side, {13, -36, 6}, 4.5f, {7.5f, -14, 15}, 6.5f),
         InsideTube(side, {7.5f, -14, 15}, 6.5f, {11, 12, 20}, 6), InsideTube(side, {11, 12, 20}, 6, {25, 32, 10}, 7),
         InsideTube(side, {25, 32, 10}, 6.5f, {24, 54, 4}, 2.5f), InsideTube(side, {26, 30, 6}, 4, {33, 6, -18}, 2)});
    const float septum = side.x - 1.2f;
    const float third = InsideEllipsoid(point, {0, 2, -4}, {2.6f, 15, 11});
    const float fourth = InsideEllipsoid(point, {0, 34, -42}, {8, 6, 12});
    return std::max({std::min(lateral, septum), third, fourth});
}

// Furrows filled with fluid run into the brain from its surface, grey matter lines them.
void PaintCerebrum(Painter& painter, Point point, float inside, int spots) {
    const Point side = Mirrored(point);
    const float bridge = InsideEllipsoid({0, point.y, point.z}, {0, -3, 6}, {9, 44, 27}); // between the hemispheres
    const float fromMiddle = side.x + 30 * Step(0, 2, bridge);
    const float depth = std::min(std::max(InsideHemispheres(point), InsideTemporalLobe(point)), fromMiddle);
    const float warp = Noise(point.x / 30, point.y / 30, point.z / 30);
    const float fold = 13 * std::fabs(Noise(point.x / 17 + warp, point.y / 17 - warp, point.z / 20)); // millimetres
    const float sylvian = 1.8f - std::fabs(point.z + 6 - 0.55f * (point.y + 8) + 5 * warp) * 0.8f -
                          8 * Step(20, 34, InsideHemispheres(point)) - 8 * Step(22, 36, std::fabs(point.y + 8));
    const float furrow = std::max({Mix(-2, 1.5f, Step(24, 5, depth)) - fold, 0.9f - fromMiddle, sylvian});
    const float ribbon = std::max({furrow + 2.7f - 6 * Step(20, 30, depth), 2.7f - depth, sylvian + 2.7f});
    painter.Cover(Tissue::White, inside);
    painter.Cover(Tissue::Grey, std::min(inside, ribbon));

    // Deep grey matter beside the ventricles
    painter.Cover(Tissue::Nucleus, InsideEllipsoid(side, {17, -20, 11}, {5, 13, 9}));
    painter.Cover(Tissue::Nucleus, InsideEllipsoid(side, {12, 9, 3}, {9, 15, 10}));
    painter.Cover(Tissue::Grey, InsideEllipsoid(side, {28, -4, 3}, {5.5f, 18, 11}));

    // Small bright spots round the ventricles, as many people have
    for (int spot = 0; spot < spots; ++spot) {
        const float turn = 6.28f * Uniform(spot, 1);
        const Point centre{(spot % 2 ? -1.0f : 1.0f) * (22 + 12 * Uniform(spot, 2)), 34 * std::cos(turn) - 2,
                           24 + 14 * std::sin(turn)};
        painter.Cover(Tissue::Spot, InsideEllipsoid(point, centre, {2.5f + 2 * Uniform(spot, 3), 4, 3.5f}));
    }
    painter.Cover(Tissue::Fluid, furrow);
}

void PaintHindbrain(Painter& painter, Point point) {
    const float stem = std::max({InsideTube(point, {0, 12, -10}, 12, {0, 14, -22}, 10),
                                 InsideEllipsoid(point, {0, 12, -36}, {16, 13, 15}),
                                 InsideTube(point, {0, 20, -46}, 8, {0, 30, -110}, 5.5f)});
    const float cerebellum = InsideEllipsoid(point, {0, 46, -42}, {52, 28, 24});
    // Its folds are fine and spread from the fourth ventricle like the leaves of a book.
    const float leaf = 30 * std::atan2(point.z + 41, std::max(1.0f, point.y - 22));
    const float layers = std::fabs(std::remainder(leaf + 3 * Noise(point.x / 12, point.y / 12, point.z / 12), 4.5f));
    painter.Cover(Tissue::White, cerebellum);
    painter.Cover(Tissue::Grey, std::min(cerebellum, std::max(16 - cerebellum, 0.0f) * 0.3f - layers + 0.4f));
    painter.Cover(Tissue::Fluid, std::min(cerebellum, 0.35f - layers) - 10 * Step(8, 14, cerebellum));
    painter.Cover(Tissue::White, stem);
}

void PaintFace(Painter& painter, Point point) {
    const Point side = Mirrored(point);
    const float orbit = InsideTube(side, {31, -74, -30}, 18, {14, -44, -24}, 4);
    const float eye = InsideEllipsoid(side, {31, -74, -30}, {12, 12, 12});
    const float lens = InsideEllipsoid(side, {31, -83.5f, -30}, {4.5f, 2, 4.5f});
    const float nerve = InsideTube(side, {29, -63, -29}, 1.8f, {12, -44, -24}, 1.8f);
    const float nose = InsideEllipsoid(point, {0, -74, -48}, {12, 32, 21});
    const float wall = std::min(std::fabs(std::remainder(side.x + 2 * Noise(point.y / 8, point.z / 8), 7.0f)),
                                std::fabs(std::remainder(point.z + 4 * Noise(point.x / 9, point.y / 9), 10.0f))) -
                       1.3f;
    const float sinus = InsideEllipsoid(side, {30, -66, -64}, {14, 15, 15});
    painter.Cover(Tissue::Fat, orbit);
    painter.Cover(Tissue::Muscle,
                  std::min(orbit, 1.4f - std::fabs(InsideTube(side, {31, -74, -30}, 15, {14, -44, -24}, 4))));
    painter.Cover(Tissue::Muscle, nerve);
    painter.Cover(Tissue::Muscle, eye + 1);
    painter.Cover(Tissue::Fluid, eye);
    painter.Cover(Tissue::Muscle, lens);
    painter.Cover(Tissue::Muscle, nose + 1.5f);
    painter.Cover(Tissue::Air, std::min(nose, wall));
    painter.Cover(Tissue::Air, sinus);
}

void PaintNeck(Painter& painter, Point point) {
    const float y = point.y - 3 - (-46 - point.z) * 0.15f; // from the middle of the vertebrae
    const float level = std::remainder(point.z, 17.0f);
    const float body = std::min(9 - std::fabs(point.x), 8 - std::fabs(y));
    painter.Cover(Tissue::Bone, body);
    painter.Cover(Tissue::Marrow, std::min(body - 1, 6.2f - std::fabs(level)));
    painter.Cover(Tissue::Air, InsideTube(point, {0, -34, -66}, 6, {0, -14, -120}, 6));
    painter.Cover(Tissue::Fat, std::min(1.2f - std::fabs(InsideEllipsoid(point, {0, -62, -92}, {22, 32, 18})),
                                        20 - std::fabs(point.x)));
}

} // namespace

float BrainSignal(Point point, Contrast contrast, int spots) {
    Painter painter(contrast);
    const float skull = InsideSkull(point);
    const float face = std::max({InsideEllipsoid(point, {0, -24, -60}, {67, 82, 76}),
                                 InsideTube(point, {0, -94, -28}, 6, {0, -108, -58}, 11),
                                 InsideTube(point, {0, 14, -60}, 62, {0, 30, -160}, 54)});
    const float head = InsideEllipsoid(point, {}, {70, 88, 74});
    const float skin = std::max({skull + 13, head + 13 - 30 * Step(-10, -40, point.z), face});
    if (skin < -1)
        return painter.signal;
    painter.Cover(Tissue::Muscle, skin);
    painter.Cover(Tissue::Fat, std::min(skin - 1.6f, 5 - skin + 3 * Noise(point.x / 20, point.y / 20, point.z / 20)));
    painter.Cover(Tissue::Bone, skull + 7);
    painter.Cover(Tissue::Marrow, std::min(skull + 5.2f, -1.8f - skull));
    if (point.y < -36 && point.z < -4 && skull < 3)
        PaintFace(painter, point);
    if (point.z < -58 && skull < -5)
        PaintNeck(painter, point);
    if (skull > -1) {
        painter.Cover(Tissue::Fluid, skull);
        const float cerebrum =
            std::max(std::min(InsideHemispheres(point), AboveFrontalFloor(point) - 1), InsideTemporalLobe(point));
        if (cerebrum > -2)
            PaintCerebrum(painter, point, cerebrum, spots);
        if (point.z < 0 && cerebrum < 1)
            PaintHindbrain(painter, point);
        painter.Cover(Tissue::Fluid, InsideVentricles(point));
    }
    return painter.signal;
}

} // namespace samples
