#include "samples/Thorax.h"

#include "samples/Noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>

namespace samples {

namespace {

constexpr float beadDistance = 0.4f;
constexpr float vertebraHeight = 24;
constexpr float armsRaised = 165; // seen from the side, nothing farther out is in the way

struct Ellipse {
    float halfWidth;
    float halfDepth;
    float middle; // in y
};

// An outline for every height, smoothed over a few centimetres and looked up quickly
class Outline {
public:
    template <typename AtHeight>
    explicit Outline(AtHeight atHeight) {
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

const Outline Skin([](float z) -> Ellipse {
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
    const auto upper = std::ranges::find_if(table, [&](const auto& line) { return line.first >= z; });
    const auto& [highHeight, high] = *upper;
    const auto& [lowHeight, low] = upper[-1];
    const float share = (z - lowHeight) / (highHeight - lowHeight);
    return {Mix(low.halfWidth, high.halfWidth, share), Mix(low.halfDepth, high.halfDepth, share),
            Mix(low.middle, high.middle, share)};
});

// The inside of the ribs
const Outline Cage([](float z) -> Ellipse {
    const float above = std::max(0.0f, (z + 40) / 196);
    const float narrowing = 1 - std::min(0.98f, std::pow(above, 3.6f));
    return {140 * narrowing, 90 * std::sqrt(narrowing) - 6, 4 + 14 * above * above};
});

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

// How a strand shows: a shell round a core, in Hounsfield units, and what it lies in
struct Look {
    Thorax::Tissue tissue;
    float shell;
    float shellThickness;
    float core;
    float grain;
    float around;
};

const Look& LookOf(Thorax::Tissue tissue) {
    static constexpr std::array<Look, 6> looks{{
        {Thorax::Tissue::Bone, 900, 1.6f, 230, 0.4f, 50},
        {Thorax::Tissue::Cartilage, 115, 0, 115, 0.1f, 50},
        {Thorax::Tissue::Vessel, 205, 0, 205, 0, -860},
        {Thorax::Tissue::GreatVessel, 215, 0, 215, 0, -60},
        {Thorax::Tissue::Airway, 20, 1.3f, -985, 0, 0},
        {Thorax::Tissue::Nodule, 45, 0, 45, 0.2f, -860},
    }};
    return *std::ranges::find(looks, tissue, &Look::tissue);
}

// Threads beads along the line from `a` to `b`.
void Thread(std::vector<Thorax::Bead>& beads, const Thorax::Bead& a, const Thorax::Bead& b) {
    const int count = std::max(1, static_cast<int>(Length(a.centre - b.centre) / beadDistance));
    for (int index = 0; index < count; ++index) {
        const float share = static_cast<float>(index) / static_cast<float>(count);
        beads.push_back(
            {Between(a.centre, b.centre, share), Mix(a.width, b.width, share), Mix(a.height, b.height, share)});
    }
}

std::vector<Thorax::Bead> Thread(std::initializer_list<Thorax::Bead> corners) {
    std::vector<Thorax::Bead> beads;
    for (auto corner = corners.begin(); corner + 1 != corners.end(); ++corner)
        Thread(beads, corner[0], corner[1]);
    return beads;
}

} // namespace

Thorax::Thorax(int seedOfPerson, float noduleRadius, Posture postureOfPerson)
    : seed(seedOfPerson), posture(postureOfPerson) {
    AddRibs();
    AddShoulders();
    AddLungVessels(-1);
    AddLungVessels(1);
    AddGreatVessels();
    AddAirways();
    strands.push_back({Tissue::Nodule, {{{-72, 22, 62}, noduleRadius, noduleRadius}}});
}

void Thorax::AddRibs() {
    // Per rib: where its bone and its cartilage end, as the angle from the spine round to the breastbone
    static constexpr std::array<std::pair<float, float>, 12> ends{{{2.45f, 2.85f},
                                                                   {2.4f, 2.9f},
                                                                   {2.35f, 2.95f},
                                                                   {2.3f, 2.95f},
                                                                   {2.25f, 2.95f},
                                                                   {2.2f, 2.95f},
                                                                   {2.1f, 2.9f},
                                                                   {2.0f, 2.6f},
                                                                   {1.9f, 2.3f},
                                                                   {1.8f, 2.0f},
                                                                   {1.25f, 1.3f},
                                                                   {0.9f, 0.92f}}};
    for (const float side : {-1.0f, 1.0f})
        for (std::size_t rib = 0; rib < ends.size(); ++rib) {
            const auto [boneEnd, cartilageEnd] = ends[rib];
            const float top = 122 - vertebraHeight * static_cast<float>(rib);
            const float drop = std::min(78.0f, 30 + 14 * static_cast<float>(rib));
            const auto at = [&](float angle) {
                const float bone = Step(0, 0.15f, boneEnd - angle);
                const float rise = angle > boneEnd ? (angle - boneEnd) * 38 * static_cast<float>(rib) / 6 : 0;
                const float z = top - drop * std::pow(angle / 2.4f, 1.15f) + rise;
                const Ellipse cage = Cage(std::min(z, top - 12));
                const float narrow = Mix(0.35f, 1, Step(0.1f, 0.6f, angle));
                return Bead{{side * (cage.halfWidth + 5) * std::sin(angle) + side * 14 * (1 - narrow),
                             cage.middle + (cage.halfDepth + 5) * std::cos(angle), z},
                            Mix(3.6f, 4.2f, bone),
                            Mix(5.5f, 7.0f, bone)};
            };
            Strand bone{Tissue::Bone, {}}, cartilage{Tissue::Cartilage, {}};
            constexpr float stride = 0.02f;
            for (float angle = 0.2f; angle < cartilageEnd; angle += stride)
                Thread((angle < boneEnd ? bone : cartilage).beads, at(angle), at(angle + stride));
            strands.push_back(std::move(bone));
            strands.push_back(std::move(cartilage));
        }
}

void Thorax::AddShoulders() {
    for (const float side : {-1.0f, 1.0f}) {
        const auto bead = [&](float x, float y, float z, float radius) {
            return Bead{{side * x, y, z}, radius, radius};
        };
        strands.push_back({Tissue::Bone, Thread({bead(16, -54, 84, 8), bead(45, -58, 94, 6), bead(85, -42, 108, 5.5f),
                                                 bead(120, -18, 118, 6), bead(152, -8, 120, 7)})});
        // The shoulder blade's edges and its spine; its thin plate is part of Density.
        strands.push_back(
            {Tissue::Bone, Thread({bead(154, 18, 98, 9), bead(146, 40, 62, 4), bead(130, 78, -14, 2.5f)})});
        strands.push_back(
            {Tissue::Bone, Thread({bead(100, 84, 84, 1.5f), bead(130, 76, 104, 3.5f), bead(160, 40, 122, 5)})});
        if (posture == Posture::Standing) // who lies holds the arms above the head
            strands.push_back({Tissue::Bone, Thread({bead(180, 10, 102, 22), bead(184, 10, 94, 20),
                                                     bead(192, 12, 66, 12), bead(202, 12, -60, 11)})});
    }
}

void Thorax::AddGreatVessels() {
    const auto bead = [](float x, float y, float z, float radius) { return Bead{{x, y, z}, radius, radius}; };
    const auto add = [&](std::initializer_list<Bead> corners) {
        strands.push_back({Tissue::GreatVessel, Thread(corners)});
    };
    // The vena cava with its two branches
    add({bead(-34, -8, 118, 6), bead(-27, -12, 70, 9), bead(-27, -10, 5, 10), bead(-22, -8, -18, 10)});
    add({bead(44, -8, 114, 6), bead(18, -30, 84, 7), bead(-24, -14, 68, 8)});
    add({bead(-16, 26, -175, 11), bead(-19, 20, -80, 11), bead(-20, -2, -56, 12)});
    // The aorta and what its arch sends to head and arms
    add({bead(-2, -12, -4, 14), bead(-13, -24, 22, 15), bead(-11, -20, 42, 14.5f), bead(-3, -8, 53, 14),
         bead(10, 10, 56, 13.5f), bead(20, 30, 46, 13), bead(24, 43, 24, 12.5f), bead(24, 44, -30, 12),
         bead(18, 42, -90, 11), bead(7, 36, -175, 10)});
    add({bead(-5, -10, 62, 6.5f), bead(-20, -2, 92, 6), bead(-24, 4, 170, 4)});
    add({bead(5, 4, 64, 4.5f), bead(14, 8, 110, 4), bead(22, 4, 170, 4)});
    add({bead(14, 18, 62, 5), bead(28, 18, 100, 4.5f), bead(60, 0, 122, 4)});
    // The arteries and veins of the lungs
    add({bead(12, -36, -8, 13), bead(17, -27, 14, 13), bead(15, -8, 22, 12), bead(31, 12, 17, 10), bead(37, 24, 4, 8)});
    add({bead(15, -8, 22, 11), bead(-8, 6, 17, 10), bead(-30, 18, 8, 8.5f), bead(-36, 26, 0, 7)});
    for (const float side : {-1.0f, 1.0f})
        add({bead(side * 44, 26, -22, 5), bead(side * 24, 20, -14, 7), bead(0, 18, -14, 8)});
}

void Thorax::AddAirways() {
    const auto bead = [](float x, float y, float z, float radius) { return Bead{{x, y, z}, radius, radius}; };
    strands.push_back({Tissue::Airway, Thread({bead(0, 20, 190, 8.5f), bead(0, 24, 110, 8.5f), bead(-3, 30, 32, 9)})});
    strands.push_back({Tissue::Airway, Thread({bead(-3, 30, 34, 8), bead(-22, 34, 14, 7), bead(-38, 38, -6, 5),
                                               bead(-50, 46, -34, 3.5f), bead(-58, 52, -56, 2)})});
    strands.push_back({Tissue::Airway, Thread({bead(-20, 33, 16, 5), bead(-42, 30, 26, 4), bead(-56, 26, 48, 2.2f)})});
    strands.push_back({Tissue::Airway, Thread({bead(-3, 30, 34, 7.5f), bead(20, 36, 10, 6.5f), bead(40, 40, -4, 5),
                                               bead(54, 48, -32, 3.5f), bead(64, 54, -58, 2)})});
    strands.push_back({Tissue::Airway, Thread({bead(38, 38, -2, 4.5f), bead(52, 26, 16, 3.5f), bead(62, 18, 40, 2)})});
}

// Grows a tree: places all over the lung are joined, the nearest first, to the branch that is the shortest way from
// the hilum. The more places a branch feeds, the wider it is.
void Thorax::AddLungVessels(float side) {
    struct Node {
        Point place;
        int parent;
        float way;
        int fed = 1;
    };
    std::vector<Node> nodes{{{side * 30, 24, 2}, 0, 0}};
    std::vector<Point> places;
    for (int index = 0; places.size() < 900 && index < 100000; ++index) {
        const auto random = [&](int axis) { return Uniform(index, axis, seed + (side < 0 ? 1000 : 2000)); };
        const Point place{side * 136 * random(0), 4 + 95 * (2 * random(1) - 1), -125 + 265 * random(2)};
        if (InsideLung(place) > 4)
            places.push_back(place);
    }
    const Point hilum = nodes.front().place;
    std::ranges::sort(places, {}, [&](Point place) { return Length(place - hilum); });
    for (const Point& place : places) {
        int best = 0;
        float shortest = std::numeric_limits<float>::max();
        for (int index = 0; index < static_cast<int>(nodes.size()); ++index) {
            const Node& node = nodes[static_cast<std::size_t>(index)];
            const float way = Length(node.place - place) * 1.6f + node.way;
            if (way < shortest) {
                shortest = way;
                best = index;
            }
        }
        const Node parent = nodes[static_cast<std::size_t>(best)];
        nodes.push_back({place, best, parent.way + Length(parent.place - place)});
    }
    for (std::size_t index = nodes.size() - 1; index > 0; --index)
        nodes[static_cast<std::size_t>(nodes[index].parent)].fed += nodes[index].fed;

    Strand vessels{Tissue::Vessel, {}};
    const auto radius = [](const Node& node) { return 0.5f * std::pow(static_cast<float>(node.fed), 0.39f); };
    for (std::size_t index = 1; index < nodes.size(); ++index) {
        const Node& node = nodes[index];
        const Node& parent = nodes[static_cast<std::size_t>(node.parent)];
        const float start = std::min(radius(parent), radius(node) * 1.25f);
        Thread(vessels.beads, {parent.place, start, start}, {node.place, radius(node), radius(node)});
    }
    strands.push_back(std::move(vessels));
}

float Thorax::OutsideMediastinum(Point point) const {
    // The lungs nearly meet in front of the great vessels and reach round the spine behind.
    const float vessels = 29 * std::sqrt(std::max(0.0f, 1 - Square((point.y - 6) / 46)));
    const float halfWidth = std::max({6 + 12 * Step(60, 120, point.z), vessels, 20 * Step(28, 40, point.y)});
    const float slab = std::fabs(point.x) - halfWidth - 3 * Noise(point.y / 25, point.z / 40, point.x > 0 ? 5 : 0);
    // The arch of the aorta bulges to the left, the descending aorta runs beside the spine.
    const float arch = -InsideEllipsoid(point, {18, 12, 52}, {18, 34, 22});
    const float descending = std::hypot(point.x - 24, point.y - 44) - 15 + 30 * Step(46, 70, point.z);
    return std::min({slab, -InsideHeart(point), arch, descending});
}

float Thorax::InsideLung(Point point) const {
    const float cage = Inside(Cage(point.z), point) - 1.5f;
    if (cage <= 0 || point.z > 150)
        return -5;
    return std::min({cage, AboveDiaphragm(point), OutsideMediastinum(point)});
}

float Thorax::Spine(Point point, float around) const {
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

float Thorax::Belly(Point point, float texture) const {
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

float Thorax::SoftTissue(Point point, float belowSkin, float insideCage, float texture) const {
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
        return Mix(muscle, Belly(point, texture), Step(0, -3, above));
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

float Thorax::Density(Point point, bool fine) const {
    constexpr float air = -1000;
    const float belowSkin = Inside(Skin(point.z), point);
    if (belowSkin < -1)
        return air;
    const float insideCage = Inside(Cage(point.z), point);
    const float texture = fine ? Noise(point.x / 9, point.y / 9, point.z / 9) : 0;
    float density = 0;
    const float lung = insideCage > 0 ? InsideLung(point) : -5;
    if (lung < 1)
        density = SoftTissue(point, belowSkin, insideCage, texture);
    if (lung > -1) {
        const float gravity = 35 * point.y / 90;
        const float tissue = -865 + gravity + 18 * texture;
        density = Mix(density, tissue, Step(-0.8f, 0.8f, lung));
    }
    if (std::fabs(point.x) < 36 && point.y > 35)
        density = Spine(point, density);
    // The breastbone
    const float front = point.y - Cage(point.z).middle + Cage(point.z).halfDepth + 7;
    const float halfWidth = 15 + 12 * Step(50, 80, point.z);
    const float sternum =
        std::min({5.5f - std::fabs(front), halfWidth - std::fabs(point.x), 88 - point.z, point.z + 62});
    density = Mix(density, Mix(160, 520, Step(2, 0.8f, sternum)), Step(-0.7f, 0.7f, sternum));
    // The thin plates of the shoulder blades
    const float blade = std::min({1.8f - std::fabs(-insideCage - 17), std::fabs(point.x) - 100 + (point.z - 50) * 0.1f,
                                  100 - point.z, point.z + 10 - (150 - std::fabs(point.x)) * 0.4f, point.y - 10});
    density = Mix(density, 420, Step(-0.7f, 0.7f, blade));
    return Mix(air, density, Step(-0.8f, 0.8f, belowSkin));
}

Picture Thorax::Slice(float z, float left, float front, float spacing, int matrix) const {
    Picture slice(matrix, matrix);
    for (int row = 0; row < matrix; ++row)
        for (int column = 0; column < matrix; ++column)
            slice.At(column, row) = Density(
                {left + static_cast<float>(column) * spacing, front + static_cast<float>(row) * spacing, z}, true);

    // A strand's depth at a pixel is that of its deepest bead there.
    Picture depths(matrix, matrix, -1);
    for (const auto& [tissue, beads] : strands) {
        std::vector<std::pair<int, int>> touched;
        for (const auto& [centre, width, height] : beads) {
            const float away = (z - centre.z) / height;
            const float reach = width * (1 - away * away) + spacing;
            if (std::fabs(away) > 1 || reach <= 0)
                continue;
            const int firstColumn = std::max(0, static_cast<int>((centre.x - width - left) / spacing));
            const int lastColumn = std::min(matrix - 1, static_cast<int>((centre.x + width - left) / spacing) + 1);
            const int firstRow = std::max(0, static_cast<int>((centre.y - width - front) / spacing));
            const int lastRow = std::min(matrix - 1, static_cast<int>((centre.y + width - front) / spacing) + 1);
            for (int row = firstRow; row <= lastRow; ++row)
                for (int column = firstColumn; column <= lastColumn; ++column) {
                    const float x = left + static_cast<float>(column) * spacing - centre.x;
                    const float y = front + static_cast<float>(row) * spacing - centre.y;
                    const float depth = width - std::sqrt(x * x + y * y + Square(away * width)) + spacing / 2;
                    float& deepest = depths.At(column, row);
                    if (depth <= 0 || depth <= deepest)
                        continue;
                    if (deepest < 0)
                        touched.emplace_back(column, row);
                    deepest = depth;
                }
        }
        const Look& look = LookOf(tissue);
        for (const auto& [column, row] : touched) {
            const float depth = depths.At(column, row);
            depths.At(column, row) = -1;
            float& density = slice.At(column, row);
            const float grain = 1 + look.grain * Noise(static_cast<float>(column), static_cast<float>(row), z);
            const float inner = Step(look.shellThickness - 0.4f, look.shellThickness + 0.4f, depth);
            density = Mix(density, Mix(look.shell, look.core * grain, inner), std::min(1.0f, depth / spacing));
        }
    }
    return slice;
}

Picture Thorax::Shadow(Direction direction, float left, float top, float spacing, int columns, int rows) const {
    const bool frontal = direction == Direction::FromBehind;
    // Soft tissue has soft edges: a coarse grid is enough for it.
    const float coarse = std::max(1.5f, spacing);
    const float stride = 2;
    const float reach = frontal ? 125 : armsRaised;
    Picture soft(static_cast<int>(static_cast<float>(columns) * spacing / coarse) + 3,
                 static_cast<int>(static_cast<float>(rows) * spacing / coarse) + 3);
    for (int row = 0; row < soft.rows; ++row)
        for (int column = 0; column < soft.columns; ++column) {
            const float across = left + static_cast<float>(column) * coarse;
            const float z = top - static_cast<float>(row) * coarse;
            float water = 0;
            for (float depth = -reach; depth < reach; depth += stride)
                water += 1 + Density(frontal ? Point{across, depth, z} : Point{depth, across, z}, false) / 1000;
            soft.At(column, row) = water * stride;
        }

    Picture shadow(columns, rows);
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            shadow.At(column, row) =
                soft.Sample(static_cast<float>(column) * spacing / coarse, static_cast<float>(row) * spacing / coarse);

    for (const auto& [tissue, beads] : strands) {
        const Look& look = LookOf(tissue);
        for (const auto& [centre, width, height] : beads) {
            if (!frontal && std::fabs(centre.x) > armsRaised)
                continue;
            const float column = ((frontal ? centre.x : centre.y) - left) / spacing;
            const float row = (top - centre.z) / spacing;
            const float length = beads.size() > 1 ? beadDistance : width * 1.3f;
            const auto add = [&](float thinner, float density) {
                if (width > thinner)
                    shadow.AddDisc(column, row, (width - thinner) / spacing, (height - thinner) / spacing,
                                   length * density / 1000);
            };
            add(0, look.shell - look.around);
            add(look.shellThickness, look.core - look.shell);
        }
    }
    return shadow;
}

} // namespace samples
