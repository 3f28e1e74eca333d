#include "ImageViewer/Views/SliceWay.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Images/DMNavigatableFrameList.h"

#include <cmath>
#include <functional>
#include <limits>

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

// The index to which the steps lead nearest, forwards or backwards; of several at one place the first that is reached.
// Only slices on the way are read: there may be thousands.
std::size_t FindNearest(std::size_t current, std::size_t last,
                        const std::function<double(std::size_t index)>& getRemoteness) {
    std::size_t nearest = current;
    const double remotenessHere = getRemoteness(current);
    auto shortest = std::pair(remotenessHere, 0);
    for (const int direction : {1, -1}) {
        double before = remotenessHere;
        for (int steps = 1;; ++steps) {
            const auto index = current + static_cast<std::size_t>(direction * steps); // below 0 is beyond the end, too
            const double remoteness = index <= last ? getRemoteness(index) : std::numeric_limits<double>::infinity();
            if (!(remoteness <= before)) // or no number, as in damaged files
                break;
            if (std::pair(remoteness, steps) < shortest) {
                shortest = {remoteness, steps};
                nearest = index;
            }
            before = remoteness;
        }
    }
    return nearest;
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
    const auto start = FindPlace(*slices.GetCurrentFrame(), way.normal);
    if (!start || !AreParallel(way.normal, GetSliceNormal(*slices.GetCurrentFrame())))
        return std::nullopt;
    const double destination = *start + fromSlice.Dot(way.normal) + way.distance;
    const auto getDistance = [&](std::size_t index) {
        const auto place = FindPlace(*slices.GetFrame(index), way.normal);
        return place ? destination - *place : std::numeric_limits<double>::infinity();
    };
    const std::size_t nearest = FindNearest(slices.GetCurrentIndex(), last, [&](std::size_t index) {
        return std::abs(getDistance(index) - tolerance); // halfway between two slices it is always the same one
    });
    return SlicePlace{nearest, way.normal * getDistance(nearest)};
}
