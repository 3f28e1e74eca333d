#include "ImageViewer/Views/SliceWay.h"

#include "StudyDataModel/Annotations/DMScoutLineCalculator.h"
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
    const auto& position = slice.GetSlice().position;
    return position ? std::optional(position->Dot(normal)) : std::nullopt;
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

// Told by the length of the stack: there may be thousands of slices to read.
bool HasOneImageOfEachPlace(std::size_t image, const DMVector3d& normal, const DMFrameList& slices, std::size_t last) {
    const auto getDistance = [&](std::size_t from, std::size_t to) {
        const auto start = FindPlace(*slices.GetFrame(from), normal), end = FindPlace(*slices.GetFrame(to), normal);
        return start && end ? std::abs(*end - *start) : std::numeric_limits<double>::quiet_NaN();
    };
    const double spacing = getDistance(image, image == last ? image - 1 : image + 1);
    return spacing > tolerance && getDistance(0, last) > spacing * (static_cast<double>(last) - 0.5);
}

// Those at the same place as the given one, in their order
std::vector<std::size_t> FindImagesBeside(std::size_t image, const DMVector3d& normal, const DMFrameList& slices,
                                          std::size_t last) {
    if (last == 0 || HasOneImageOfEachPlace(image, normal, slices, last))
        return {image};
    const auto place = FindPlace(*slices.GetFrame(image), normal);
    std::vector<std::size_t> images;
    for (std::size_t index = 0; index <= last; ++index) {
        const DMFrame& slice = *slices.GetFrame(index);
        const auto other = FindPlace(slice, normal);
        if (index == image ||
            (place && other && std::abs(*other - *place) < tolerance && AreParallel(normal, slice.GetSlice().normal)))
            images.push_back(index);
    }
    return images;
}

int GetOrder(std::size_t image, const std::vector<std::size_t>& images) {
    return static_cast<int>(std::ranges::find(images, image) - images.begin());
}

} // namespace

std::optional<SliceWay> FindSliceWay(const DMNavigatableFrameList& slices, const DMVector3d& fromSlice,
                                     std::size_t destination) {
    const DMFrame &from = *slices.GetCurrentFrame(), &to = *slices.GetFrame(destination);
    const DMVector3d normal = from.GetSlice().normal;
    const auto &start = from.GetSlice().position, &end = to.GetSlice().position;
    if (!start || !end || !AreParallel(normal, to.GetSlice().normal))
        return std::nullopt;
    if (from == to) // the end of the stack
        return SliceWay{.normal = normal};
    const std::size_t last = slices.GetFrameCount() - 1;
    const auto atStart = FindImagesBeside(slices.GetCurrentIndex(), normal, slices, last),
               atEnd = FindImagesBeside(destination, normal, slices, last);
    if (atStart.size() == slices.GetFrameCount())
        return std::nullopt;
    return SliceWay{normal, *end - *start - fromSlice,
                    GetOrder(destination, atEnd) - GetOrder(slices.GetCurrentIndex(), atStart)};
}

std::optional<SeenPlace> FindSeenPlace(const DMFrame& slice, const DMVector3d& fromSlice) {
    if (!slice.GetSlice().position)
        return std::nullopt;
    return SeenPlace{slice.GetSlice(), GetFrameOfReference(slice),
                     DMScoutLineCalculator::FindMiddle(slice) + fromSlice};
}

std::optional<SliceWay> FindWayTo(const SeenPlace& place, const DMFrame& slice) {
    const DMVector3d normal = slice.GetSlice().normal;
    const auto start = FindPlace(slice, normal);
    if (!start || normal.Dot(place.slice.normal) == 0 || AreCrossing(slice.GetSlice(), place.slice) ||
        GetFrameOfReference(slice) != place.frameOfReference)
        return std::nullopt;
    return SliceWay{normal, normal * (place.middle.Dot(normal) - *start)};
}

std::optional<std::size_t> FindNearestSlice(const SeenPlace& place, const DMNavigatableFrameList& slices) {
    std::optional<std::size_t> nearest;
    double shortest = std::numeric_limits<double>::infinity();
    for (std::size_t index = 0; index < slices.GetFrameCount(); ++index) {
        const auto way = FindWayTo(place, *slices.GetFrame(index));
        const double length = way ? std::abs(way->step.Dot(way->normal)) : shortest;
        if (length >= shortest)
            continue;
        shortest = length;
        nearest = index;
    }
    return nearest;
}

// A patient never lies quite as before, and a gantry may be tilted.
std::optional<SlicePlace> FollowSliceWay(const SliceWay& way, const DMNavigatableFrameList& slices,
                                         const DMVector3d& fromSlice, std::size_t last) {
    const Slice& current = slices.GetCurrentFrame()->GetSlice();
    const double likeness = way.normal.Dot(current.normal);
    if (!current.position || likeness == 0 || AreCrossing({.normal = way.normal}, current))
        return std::nullopt;
    const DMVector3d normal = current.normal * (likeness > 0 ? 1 : -1);
    const double destination = (*current.position + fromSlice + way.step).Dot(normal);
    const auto getDistance = [&](std::size_t index) {
        const DMFrame& slice = *slices.GetFrame(index);
        const auto place = FindPlace(slice, normal);
        const bool isOnWay = place && AreParallel(normal, slice.GetSlice().normal); // a survey has several planes
        return isOnWay ? destination - *place : std::numeric_limits<double>::infinity();
    };
    const std::size_t reached = FindNearest(slices.GetCurrentIndex(), last, [&](std::size_t index) {
        return std::abs(getDistance(index) - tolerance); // halfway between two slices it is always the same one
    });
    const auto atStart = FindImagesBeside(slices.GetCurrentIndex(), normal, slices, last),
               atEnd = FindImagesBeside(reached, normal, slices, last);
    const int order = GetOrder(slices.GetCurrentIndex(), atStart) + way.further;
    const std::size_t shown = atEnd[static_cast<std::size_t>(std::clamp(order, 0, static_cast<int>(atEnd.size()) - 1))];
    return SlicePlace{shown, normal * getDistance(shown)};
}
