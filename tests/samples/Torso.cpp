#include "samples/Torso.h"

#include "samples/Noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace samples {

namespace {

// An outline for every height, smoothed over a few centimetres and looked up quickly
class Outline {
public:
    explicit Outline(Ellipse (*atHeight)(float z)) {
        for (int index = 0; index < count; ++index) {
            Ellipse sum{};
            for (int near = -reach; near <= reach; ++near) {
                const Ellipse ellipse = atHeight(static_cast<float>(lowest + index + near));
                sum.halfWidth += ellipse.halfWidth / (2 * reach + 1);
                sum.halfDepth += ellipse.halfDepth / (2 * reach + 1);
                sum.middle += ellipse.middle / (2 * reach + 1);
            }
            ellipses[static_cast<std::size_t>(index)] = sum;
        }
    }

    Ellipse operator()(float z) const {
        const float place = std::clamp(z - lowest, 0.0f, count - 1.01f);
        const auto index = static_cast<std::size_t>(place);
        const float share = place - static_cast<float>(index);
        const Ellipse &low = ellipses[index], &high = ellipses[index + 1];
        return {Mix(low.halfWidth, high.halfWidth, share), Mix(low.halfDepth, high.halfDepth, share),
                Mix(low.middle, high.middle, share)};
    }

private:
    static constexpr int lowest = -240, count = 480, reach = 12;
    std::array<Ellipse, count> ellipses;
};

Ellipse SkinAt(float z) {
    static constexpr std::array<std::pair<float, Ellipse>, 9> table{{
        {-300, {164, 116, 6}},
        {-60, {170, 122, 2}},
        {40, {178, 118, 4}},
        {90, {200, 104, 8}},
        {115, {206, 86, 12}},
        {140, {172, 74, 16}},
        {160, {84, 66, 14}},
        {180, {62, 64, 10}},
        {300, {60, 64, 10}},
    }};
    std::size_t upper = 1;
    while (table[upper].first < z)
        ++upper;
    const auto& [lowHeight, low] = table[upper - 1];
    const auto& [highHeight, high] = table[upper];
    const float share = (z - lowHeight) / (highHeight - lowHeight);
    return {Mix(low.halfWidth, high.halfWidth, share), Mix(low.halfDepth, high.halfDepth, share),
            Mix(low.middle, high.middle, share)};
}

Ellipse RibCageAt(float z) {
    const float above = std::max(0.0f, (z + 40) / 196);
    const float narrowing = 1 - std::min(0.98f, std::pow(above, 3.6f));
    return {140 * narrowing, 90 * std::sqrt(narrowing) - 6, 4 + 14 * above * above};
}

Ellipse Skin(float z) {
    static const Outline outline(SkinAt);
    return outline(z);
}

// How far inside, along the line to the middle; a little fuller than an ellipse
float Inside(const Ellipse& ellipse, Point point) {
    const float x = Square(point.x / ellipse.halfWidth);
    const float y = Square((point.y - ellipse.middle) / ellipse.halfDepth);
    const float radius = 0.6f * std::sqrt(x + y) + 0.4f * std::sqrt(std::sqrt(x * x + y * y));
    if (radius < 0.05f)
        return std::min(ellipse.halfWidth, ellipse.halfDepth);
    return std::hypot(point.x, point.y - ellipse.middle) * (1 / radius - 1);
}

// The heart's long axis points to the left, the front and the feet.
Point AlongHeart(Point point) {
    const Point offset{point.x - 20, point.y + 26, point.z + 38};
    constexpr float cosine = 0.80f, sine = 0.60f;
    const float down = offset.x * cosine - offset.z * sine;
    const float up = offset.x * sine + offset.z * cosine;
    return {down * 0.92f - offset.y * 0.39f, down * 0.39f + offset.y * 0.92f, up};
}

float InsideLeftAtrium(Point point) {
    return InsideEllipsoid(point, {2, 15, -14}, {31, 17, 22});
}

float InsideHeart(Point point) {
    return std::max({InsideEllipsoid(AlongHeart(point), {}, {62, 44, 46}),
                     InsideEllipsoid(point, {-14, -10, -36}, {30, 34, 46}), InsideLeftAtrium(point)});
}

float AboveDiaphragm(Point point) {
    const float side = point.x < 0 ? 1.0f : 0.0f;
    const float dome = side * -56 + (1 - side) * -70;
    const float middle = point.x < 0 ? -68.0f : 72.0f;
    const float fall = Square((point.x - middle) / 78) + Square((point.y + 14) / 88);
    return point.z - (dome - 58 * fall);
}

float SpineDepth(float z) {
    return 49 + 9 * (1 - Square(z / 160));
}
float OutsideMediastinum(Point point) {
    // The lungs nearly meet in front of the great vessels and reach round the spine behind.
    const float vessels = 29 * std::sqrt(std::max(0.0f, 1 - Square((point.y - 6) / 46)));
    const float halfWidth = std::max({6 + 12 * Step(60, 120, point.z), vessels, 20 * Step(28, 40, point.y)});
    const float slab = std::fabs(point.x) - halfWidth - 3 * Noise(point.y / 25, point.z / 40, point.x > 0 ? 5 : 0);
    // The arch of the aorta bulges to the left, the descending aorta runs beside the spine.
    const float arch = -InsideEllipsoid(point, {18, 12, 52}, {18, 34, 22});
    const float descending = std::hypot(point.x - 24, point.y - 44) - 15 + 30 * Step(46, 70, point.z);
    return std::min({slab, -InsideHeart(point), arch, descending});
}

} // namespace

Ellipse RibCage(float z) {
    static const Outline outline(RibCageAt);
    return outline(z);
}

float InsideLung(Point point) {
    const float cage = Inside(RibCage(point.z), point) - 1.5f;
    if (cage <= 0 || point.z > 150)
        return -5;
    return std::min({cage, AboveDiaphragm(point), OutsideMediastinum(point)});
}

namespace {

float Spine(Point point, float around) {
    const float level = std::remainder(point.z, vertebraHeight); // 0 in the middle of a vertebra
    const float y = point.y - SpineDepth(point.z);
    const float waist = 1 - 0.08f * std::cos(level / vertebraHeight * 2 * std::numbers::pi_v<float>);
    const float body = (1 - std::hypot(point.x / 17.5f, y / 14.5f) / waist) * 14;
    const float disc = std::fabs(level) - 9.6f; // above 0 in the disc
    const float canal = std::hypot(point.x, y - 24);
    const float bone = 190 + 60 * Noise(point.x / 2, point.y / 2, point.z / 2);
    float density = around;
    if (body > -1) {
        const float shell = Step(2.5f, 0.8f, std::min(body, 1.2f - disc));
        density = Mix(density, Mix(bone + 380 * shell, 85, Step(-0.6f, 0.6f, disc)), Step(-0.7f, 0.7f, body));
    }
    const float arch = std::min(canal - 9, 13.5f - canal) - 3 * Step(3, 9, std::fabs(level));
    const float process = std::min({2.8f - std::fabs(point.x), y - 34, 54 - y, 9 - std::fabs(level + 3)});
    const float across = std::min({4.5f - std::fabs(y - 25 - std::fabs(point.x) * 0.2f), std::fabs(point.x) - 10,
                                   34 - std::fabs(point.x), 5 - std::fabs(level - 2)});
    const float behind = std::max({arch, process, across});
    density = Mix(density, 480, Step(-0.7f, 0.7f, behind));
    return Mix(density, 25, Step(-0.7f, 0.7f, 9 - canal));
}

float Belly(Point point, Posture posture, float texture) {
    const auto add = [](float density, float organ, float inside) {
        return Mix(density, organ, Step(-0.7f, 0.7f, inside));
    };
    const float bowel = Noise(point.x / 26, point.y / 26, point.z / 26);
    float density = Mix(-95 + 25 * texture, 40, Step(-0.05f, 0.0f, bowel));
    const float liver = std::max(InsideEllipsoid(point, {-62, -2, -130}, {84, 92, 94}),
                                 InsideEllipsoid(point, {8, -44, -118}, {58, 36, 60}));
    const float veins = std::fabs(Noise(point.x / 34, point.y / 34, point.z / 60 + 7));
    density = add(density, Mix(132, 108 + 4 * texture, Step(0.01f, 0.06f, veins)), liver);
    density = add(density, 125, InsideEllipsoid(point, {100, 40, -112}, {28, 42, 44}));
    const float stomach = InsideEllipsoid(point, {62, -26, -116}, {42, 42, 40});
    const bool gas = posture == Posture::Lying ? point.y < -38 : point.z > -98;
    density = add(density, Mix(70, gas ? -960.0f : 18.0f, Step(2.5f, 3.5f, stomach)), stomach);
    for (const float side : {-1.0f, 1.0f}) {
        const float kidney = InsideEllipsoid(point, {side * 54, 54, side * 8 - 158}, {25, 21, 44});
        density = add(density, Mix(190, 90, Step(8, 10, kidney)), kidney);
    }
    return density;
}

float SoftTissue(Point point, Posture posture, float belowSkin, float insideCage, float texture) {
    constexpr float fat = -100, muscle = 58, blood = 190;
    if (insideCage < 0) {
        const float fatLayer = 14 + 6 * Noise(point.x / 50, point.y / 50, point.z / 50);
        // Muscles are parted by thin sheets of fat that follow the chest wall.
        const float sheet = std::fabs(std::remainder(insideCage + 4 * texture, 13.0f));
        const float broken = Step(-0.1f, 0.3f, Noise(point.x / 28, point.y / 28, point.z / 60 + 3));
        const float flesh =
            Mix(muscle + 4 * texture, fat * 0.8f, Step(1.6f, 0.4f, sheet) * broken * Step(-3, -8, insideCage));
        return Mix(Mix(35, fat, Step(1.2f, 2.2f, belowSkin)), flesh, Step(fatLayer - 1, fatLayer + 1, belowSkin));
    }
    const float above = AboveDiaphragm(point);
    const float heart = InsideHeart(point);
    if (above < 0 && heart < 0)
        return Mix(muscle, Belly(point, posture, texture), Step(0, -3, above));
    if (heart > -3) {
        const Point axis = AlongHeart(point);
        const float left = InsideEllipsoid(axis, {-4, 12, 8}, {40, 19, 22});
        const float right = std::max(InsideEllipsoid(axis, {0, -22, -6}, {42, 13, 30}),
                                     InsideEllipsoid(point, {-18, -8, -34}, {22, 26, 36}));
        const float chambers = std::max({left, right, InsideLeftAtrium(point) - 3}) + 1.5f * texture;
        const float flesh = Mix(100, blood + 8 * texture, Step(-0.8f, 0.8f, chambers));
        return Mix(Mix(muscle, fat, Step(-3, -2, heart)), flesh, Step(3, 4, heart));
    }
    const float gullet = 5 - std::hypot(point.x - 8, point.y - 36);
    return Mix(fat + 15 + 20 * texture, 45, Step(-0.7f, 0.7f, gullet));
}

float InsideBreastbone(Point point) {
    const Ellipse cage = RibCage(point.z);
    const float front = point.y - cage.middle + cage.halfDepth + 7;
    const float halfWidth = 15 + 12 * Step(50, 80, point.z);
    return std::min({5.5f - std::fabs(front), halfWidth - std::fabs(point.x), 88 - point.z, point.z + 62});
}

// Only the thin plate: its thick edges are strands.
float InsideShoulderBlade(Point point, float insideCage) {
    return std::min({1.8f - std::fabs(-insideCage - 17), std::fabs(point.x) - 100 + (point.z - 50) * 0.1f,
                     100 - point.z, point.z + 10 - (150 - std::fabs(point.x)) * 0.4f, point.y - 10});
}

} // namespace

float TorsoDensity(Point point, Posture posture, bool fine) {
    constexpr float air = -1000;
    const float belowSkin = Inside(Skin(point.z), point);
    if (belowSkin < -1)
        return air;
    const float insideCage = Inside(RibCage(point.z), point);
    const float texture = fine ? Noise(point.x / 9, point.y / 9, point.z / 9) : 0;
    float density = 0;
    const float lung = insideCage > 0 ? InsideLung(point) : -5;
    if (lung < 1)
        density = SoftTissue(point, posture, belowSkin, insideCage, texture);
    if (lung > -1) {
        const float gravity = 35 * point.y / 90;
        const float tissue = -865 + gravity + 18 * texture;
        density = Mix(density, tissue, Step(-0.8f, 0.8f, lung));
    }
    if (std::fabs(point.x) < 36 && point.y > 35)
        density = Spine(point, density);
    const float sternum = InsideBreastbone(point);
    density = Mix(density, Mix(160, 520, Step(2, 0.8f, sternum)), Step(-0.7f, 0.7f, sternum));
    density = Mix(density, 420, Step(-0.7f, 0.7f, InsideShoulderBlade(point, insideCage)));
    return Mix(air, density, Step(-0.8f, 0.8f, belowSkin));
}
} // namespace samples
