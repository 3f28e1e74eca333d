#include "samples/Strands.h"

#include "samples/Noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace samples {

namespace {

// Threads beads along the line from `a` to `b`.
void Thread(std::vector<Bead>& beads, const Bead& a, const Bead& b) {
    const int count = std::max(1, static_cast<int>(Length(a.centre - b.centre) / beadDistance));
    for (int index = 0; index < count; ++index) {
        const float share = static_cast<float>(index) / static_cast<float>(count);
        beads.push_back(
            {Between(a.centre, b.centre, share), Mix(a.width, b.width, share), Mix(a.height, b.height, share)});
    }
}

std::vector<Bead> Thread(std::initializer_list<Bead> corners) {
    std::vector<Bead> beads;
    for (auto corner = corners.begin(); corner + 1 != corners.end(); ++corner)
        Thread(beads, corner[0], corner[1]);
    return beads;
}
void AddRibs(std::vector<Strand>& strands) {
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
                const Ellipse cage = RibCage(std::min(z, top - 12));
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

void AddShoulders(std::vector<Strand>& strands, Posture posture) {
    for (const float side : {-1.0f, 1.0f}) {
        const auto bead = [&](float x, float y, float z, float radius) {
            return Bead{{side * x, y, z}, radius, radius};
        };
        strands.push_back({Tissue::Bone, Thread({bead(16, -54, 84, 8), bead(45, -58, 94, 6), bead(85, -42, 108, 5.5f),
                                                 bead(120, -18, 118, 6), bead(152, -8, 120, 7)})});
        // The shoulder blade's edges and its spine; its thin plate is part of the torso.
        strands.push_back(
            {Tissue::Bone, Thread({bead(154, 18, 98, 9), bead(146, 40, 62, 4), bead(130, 78, -14, 2.5f)})});
        strands.push_back(
            {Tissue::Bone, Thread({bead(100, 84, 84, 1.5f), bead(130, 76, 104, 3.5f), bead(160, 40, 122, 5)})});
        if (posture == Posture::Standing) // who lies holds the arms above the head
            strands.push_back({Tissue::Bone, Thread({bead(180, 10, 102, 22), bead(184, 10, 94, 20),
                                                     bead(192, 12, 66, 12), bead(202, 12, -60, 11)})});
    }
}

void AddGreatVessels(std::vector<Strand>& strands) {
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

void AddAirways(std::vector<Strand>& strands) {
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
void AddLungVessels(std::vector<Strand>& strands, float side, int seed) {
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
} // namespace

std::vector<Strand> ChestStrands(int seed, float noduleRadius, Posture posture) {
    std::vector<Strand> strands;
    AddRibs(strands);
    AddShoulders(strands, posture);
    AddLungVessels(strands, -1, seed);
    AddLungVessels(strands, 1, seed);
    AddGreatVessels(strands);
    AddAirways(strands);
    strands.push_back({Tissue::Nodule, {{{-72, 22, 62}, noduleRadius, noduleRadius}}});
    return strands;
}

} // namespace samples
