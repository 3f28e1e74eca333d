#include "samples/Thorax.h"

#include "samples/Noise.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace samples {

namespace {

constexpr float armsRaised = 165; // seen from the side, nothing farther out is in the way

// How a strand shows: a shell round a core, in Hounsfield units, and what it lies in
struct Look {
    Tissue tissue;
    float shell;
    float shellThickness;
    float core;
    float grain;
    float around;
};

const Look& LookOf(Tissue tissue) {
    static constexpr std::array<Look, 6> looks{{
        {Tissue::Bone, 900, 1.6f, 230, 0.4f, 50},
        {Tissue::Cartilage, 115, 0, 115, 0.1f, 50},
        {Tissue::Vessel, 205, 0, 205, 0, -860},
        {Tissue::GreatVessel, 215, 0, 215, 0, -60},
        {Tissue::Airway, 20, 1.3f, -985, 0, 0},
        {Tissue::Nodule, 45, 0, 45, 0.2f, -860},
    }};
    return *std::ranges::find(looks, tissue, &Look::tissue);
}
// Where and how deep a slice cuts into a strand: at each pixel as deep as into the deepest bead there
class Cut {
public:
    Cut(float z, float left, float front, float spacing, int matrix)
        : z(z), left(left), front(front), spacing(spacing), depths(matrix, matrix, none) {}

    void Add(const Bead& bead) {
        const float away = (z - bead.centre.z) / bead.height;
        if (std::fabs(away) > 1)
            return;
        const int last = depths.columns - 1;
        const auto first = [&](float centre, float start) {
            return std::max(0, static_cast<int>((centre - bead.width - start) / spacing));
        };
        const auto end = [&](float centre, float start) {
            return std::min(last, static_cast<int>((centre + bead.width - start) / spacing) + 1);
        };
        for (int row = first(bead.centre.y, front); row <= end(bead.centre.y, front); ++row)
            for (int column = first(bead.centre.x, left); column <= end(bead.centre.x, left); ++column) {
                const float x = left + static_cast<float>(column) * spacing - bead.centre.x;
                const float y = front + static_cast<float>(row) * spacing - bead.centre.y;
                Deepen(column, row, bead.width - Length({x, y, away * bead.width}) + spacing / 2);
            }
    }

    // Draws the strand and forgets it.
    void PaintOn(Picture& slice, const Look& look) {
        for (const auto& [column, row] : touched) {
            const float depth = std::exchange(depths.At(column, row), none);
            float& density = slice.At(column, row);
            const float grain = 1 + look.grain * Noise(static_cast<float>(column), static_cast<float>(row), z);
            const float inner = Step(look.shellThickness - 0.4f, look.shellThickness + 0.4f, depth);
            density = Mix(density, Mix(look.shell, look.core * grain, inner), std::min(1.0f, depth / spacing));
        }
        touched.clear();
    }

private:
    static constexpr float none = -1;

    void Deepen(int column, int row, float depth) {
        float& deepest = depths.At(column, row);
        if (depth <= 0 || depth <= deepest)
            return;
        if (deepest == none)
            touched.emplace_back(column, row);
        deepest = depth;
    }

    float z, left, front, spacing;
    Picture depths;
    std::vector<std::pair<int, int>> touched;
};

} // namespace

Picture Thorax::Slice(float z, float left, float front, float spacing, int matrix) const {
    Picture slice(matrix, matrix);
    for (int row = 0; row < matrix; ++row)
        for (int column = 0; column < matrix; ++column) {
            const Point place{left + static_cast<float>(column) * spacing, front + static_cast<float>(row) * spacing,
                              z};
            slice.At(column, row) = TorsoDensity(place, posture, true);
        }
    Cut cut(z, left, front, spacing, matrix);
    for (const auto& [tissue, beads] : strands) {
        for (const Bead& bead : beads)
            cut.Add(bead);
        cut.PaintOn(slice, LookOf(tissue));
    }
    return slice;
}

Picture Thorax::SoftShadow(Direction direction, float left, float top, float spacing, int columns, int rows) const {
    const bool frontal = direction == Direction::FromBehind;
    const float reach = frontal ? 125 : armsRaised;
    const float stride = std::max(2.0f, spacing);
    Picture shadow(columns, rows);
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            const float across = left + static_cast<float>(column) * spacing;
            const float z = top - static_cast<float>(row) * spacing;
            float water = 0;
            for (float depth = -reach; depth < reach; depth += stride) {
                const Point place = frontal ? Point{across, depth, z} : Point{depth, across, z};
                water += 1 + TorsoDensity(place, posture, false) / 1000;
            }
            shadow.At(column, row) = water * stride;
        }
    return shadow;
}

Picture Thorax::Shadow(Direction direction, float left, float top, float spacing, int columns, int rows) const {
    // Soft tissue has soft edges: a coarse grid is enough for it.
    const float coarse = std::max(1.5f, spacing);
    const auto count = [&](int pixels) { return static_cast<int>(static_cast<float>(pixels) * spacing / coarse) + 3; };
    const Picture soft = SoftShadow(direction, left, top, coarse, count(columns), count(rows));
    Picture shadow(columns, rows);
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            shadow.At(column, row) =
                soft.Sample(static_cast<float>(column) * spacing / coarse, static_cast<float>(row) * spacing / coarse);

    const bool frontal = direction == Direction::FromBehind;
    for (const auto& [tissue, beads] : strands) {
        const Look& look = LookOf(tissue);
        for (const auto& [centre, width, height] : beads) {
            if (!frontal && std::fabs(centre.x) > armsRaised)
                continue;
            const float column = ((frontal ? centre.x : centre.y) - left) / spacing;
            const float row = (top - centre.z) / spacing;
            const float length = beads.size() > 1 ? beadDistance : width * 1.3f; // of the ray in the bead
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
