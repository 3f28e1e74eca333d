#include "ImageViewer/Views/SliceWay.h"

#include "DicomDataModel/DicomTags.h"
#include "StudyDataModel/DMNavigatableFrameList.h"

#include <cmath>
#include <ranges>

namespace {

constexpr double tolerance = 0.01; // of stored positions, in millimetres

bool AreParallel(const DMVector3d& normal, const DMVector3d& other) {
    constexpr double nearlyParallel = 0.99; // less than 8 degrees apart
    return std::abs(normal.Dot(other)) > nearlyParallel;
}

std::optional<double> FindPlace(const DMFrame& slice, const DMVector3d& normal) {
    std::string position;
    slice.GetInstanceProperty(tag::ImagePositionPatient, position, "");
    return position.empty() ? std::nullopt : std::optional(DMVector3d(position).Dot(normal));
}

// Beyond its last slice a stack stays behind, and turns back together with the others.
bool HasEnded(const std::vector<double>& places, std::size_t nearest, double fromSlice) {
    const std::size_t last = places.size() - 1, inner = nearest == 0 ? std::min<std::size_t>(1, last)
                                                        : nearest == last ? last - 1
                                                                          : nearest;
    const double spacing = places[nearest] - places[inner];
    return fromSlice * spacing > spacing * spacing / 2 + tolerance;
}

} // namespace

DMVector3d GetSliceNormal(const DMFrame& slice) {
    std::string cosines;
    slice.GetInstanceProperty(tag::ImageOrientationPatient, cosines, "");
    return DMVector3d(cosines).Cross(DMVector3d(cosines, 3));
}

std::optional<SliceWay> FindSliceWay(const DMFrame& from, const DMVector3d& fromSlice, const DMFrame& to) {
    const DMVector3d normal = GetSliceNormal(from);
    const auto start = FindPlace(from, normal), end = FindPlace(to, normal);
    if (!start || !end || !AreParallel(normal, GetSliceNormal(to)))
        return std::nullopt;
    if (from == to) // the end of the stack
        return SliceWay{normal, 0};
    if (std::abs(*end - *start) < tolerance)
        return std::nullopt;
    return SliceWay{normal, *end - *start - fromSlice.Dot(normal)};
}

std::optional<SlicePlace> FollowSliceWay(const SliceWay& way, const DMNavigatableFrameList& slices,
                                         const DMVector3d& fromSlice, std::size_t last) {
    if (!AreParallel(way.normal, GetSliceNormal(*slices.GetCurrentFrame())))
        return std::nullopt;
    std::vector<double> places;
    for (std::size_t index = 0; index <= last; ++index) {
        const auto place = FindPlace(*slices.GetFrame(index), way.normal);
        if (!place)
            return std::nullopt;
        places.push_back(*place);
    }
    const std::size_t current = slices.GetCurrentIndex();
    const double destination = places[current] + fromSlice.Dot(way.normal) + way.distance;
    // Halfway between two slices it is always the same one. Of several at one place, the first that is reached.
    const auto getRemoteness = [&](std::size_t index) {
        return std::pair(std::abs(places[index] - destination + tolerance),
                         index > current ? index - current : current - index);
    };
    const std::size_t nearest = std::ranges::min(std::views::iota(std::size_t(0), places.size()), {}, getRemoteness);
    const double remaining = destination - places[nearest];
    return SlicePlace{nearest, way.normal * (HasEnded(places, nearest, remaining) ? 0 : remaining)};
}
