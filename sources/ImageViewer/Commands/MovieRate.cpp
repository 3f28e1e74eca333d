#include "ImageViewer/Commands/MovieRate.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Looks/DMFrameViewSetting.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace {

std::optional<DWORD> ToDelay(double milliseconds) {
    if (!(milliseconds > 0))
        return std::nullopt;
    return static_cast<DWORD>(std::lround(std::min<double>(milliseconds, MovieRate::longestDelay)));
}

double ReadNumber(const DMFrame& frame, std::uint32_t tag) {
    double number = 0;
    frame.GetInstanceProperty(tag, number, 0);
    return number;
}

// Of movies that tell the time from each frame to the next; for the first one it is 0.
double FindMeanFrameTime(const DMFrame& frame) {
    const auto times = ParseNumbers(frame.GetAttributeValue(tag::FrameTimeVector).value_or(""));
    return times && times->size() > 1
               ? std::accumulate(times->begin(), times->end(), 0.0) / static_cast<double>(times->size() - 1)
               : 0;
}

// Of a beating heart in single images
double FindPartOfHeartbeat(const DMFrame& frame) {
    const double images = ReadNumber(frame, tag::CardiacNumberOfImages);
    return images > 1 ? ReadNumber(frame, tag::NominalInterval) / images : 0;
}

std::optional<DWORD> FindDelayOf(const DMFrame& frame) {
    for (const auto imagesPerSecond : {tag::RecommendedDisplayFrameRate, tag::CineRate})
        if (const double rate = ReadNumber(frame, imagesPerSecond); rate > 0)
            return ToDelay(1000 / rate);
    for (const double time : {ReadNumber(frame, tag::FrameTime), FindMeanFrameTime(frame), FindPartOfHeartbeat(frame)})
        if (time > 0)
            return ToDelay(time);
    return std::nullopt;
}

} // namespace

MovieRate& MovieRate::Get() {
    static MovieRate rate;
    return rate;
}

DWORD MovieRate::GetDelay() const {
    const DWORD chosen = chosenDelay.value_or(DMFrameViewSetting::GetCurrent().movieFrameDelay);
    return std::clamp(movieDelay.value_or(chosen), shortestDelay, longestDelay);
}

void MovieRate::ChooseDelay(DWORD milliseconds) {
    chosenDelay = milliseconds;
    movieDelay.reset();
    emit Changed();
}

// What the user has chosen for a movie also holds when it is started again.
void MovieRate::Follow(const DMFrame& frame) {
    const std::string begun = frame.GetAttributeValue(tag::SOPInstanceUID).value_or("");
    if (std::exchange(movie, begun) == begun)
        return;
    movieDelay = FindDelayOf(frame);
    emit Changed();
}

void MovieRate::Save() {
    if (!chosenDelay)
        return;
    DMFrameViewSetting setting = DMFrameViewSetting::Read();
    setting.movieFrameDelay = *std::exchange(chosenDelay, {});
    setting.Write(); // a failure is logged
}
