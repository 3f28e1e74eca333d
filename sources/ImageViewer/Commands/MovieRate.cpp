#include "ImageViewer/Commands/MovieRate.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Looks/DMFrameViewSetting.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

std::optional<DWORD> ToDelay(double milliseconds) {
    if (!(milliseconds > 0))
        return std::nullopt;
    return static_cast<DWORD>(std::lround(std::min<double>(milliseconds, MovieRate::longestDelay)));
}

std::optional<DWORD> FindDelayOf(const DMFrame& frame) {
    for (const auto imagesPerSecond : {tag::RecommendedDisplayFrameRate, tag::CineRate}) {
        double rate = 0;
        frame.GetInstanceProperty(imagesPerSecond, rate, 0);
        if (rate > 0)
            return ToDelay(1000 / rate);
    }
    double frameTime = 0;
    frame.GetInstanceProperty(tag::FrameTime, frameTime, 0);
    return ToDelay(frameTime);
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
