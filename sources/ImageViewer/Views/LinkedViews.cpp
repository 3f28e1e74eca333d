#include "ImageViewer/Views/LinkedViews.h"

#include "ImageViewer/Tools/ViewingToolSettings.h"
#include "ImageViewer/Views/DMFrameViewBase.h"
#include "ImageViewer/Views/MammogramOrientation.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"

#include <cmath>

namespace {

bool areLinked = false;

bool ShowsBreast(const DMFrameViewBase& view) {
    const DMImage* const image = view.GetCurrentImage();
    return image && image->IsBreast();
}

// As it lies in the view, whoever has turned it.
BreastSide GetShownBreastSide(const DMFrameViewBase& view) {
    DMImage& image = *view.GetCurrentImage();
    const BreastSide side = GetBreastSide(image);
    const bool isExchanged = DMImageTransformation(&view.GetState()).ExchangesSides() !=
                             DMImageTransformation(image.GetPresentationState()).ExchangesSides();
    if (!isExchanged || side == BreastSide::Unknown)
        return side;
    return side == BreastSide::Left ? BreastSide::Right : BreastSide::Left;
}

// The second one beside the first, the fourth beside the third. None for the last one of an odd number.
std::optional<ViewportPlace> FindPlaceBeside(const ViewportPlace& place, const DMHangingProtocol& protocol) {
    const auto columns = static_cast<std::size_t>(protocol.GetMonitor(place.monitor).mColumns);
    const std::size_t column = place.position % columns, other = column % 2 == 0 ? column + 1 : column - 1;
    if (other >= columns)
        return std::nullopt;
    return ViewportPlace{place.monitor, place.position - column + other};
}

template <class Condition>
std::vector<DMFrameViewBase*> FindLinked(const DMFrameViewBase& view, const Condition& isLinked) {
    std::vector<DMFrameViewBase*> linked;
    if (areLinked)
        for (platform::View* const each : view.GetDocument()->GetViews())
            if (auto* const other = dynamic_cast<DMFrameViewBase*>(each); other && isLinked(*other))
                linked.push_back(other);
    return linked;
}

} // namespace

bool AreViewportsLinked() {
    return areLinked;
}

void LinkViewports(bool linked) {
    areLinked = linked;
}

std::vector<DMFrameViewBase*> FindLinkedViews(const DMFrameViewBase& view) {
    return FindLinked(view, [&](const DMFrameViewBase& other) {
        return other.GetState().GetFrame().IsValid() && &other.GetModelOfLook() == &other &&
               &other != &view.GetModelOfLook();
    });
}

std::vector<DMFrameViewBase*> FindLinkedNavigators(const DMFrameViewBase& view) {
    return FindLinked(view, [&](DMFrameViewBase& other) {
        return other.GetFrameList().GetCurrentFrame() && &other.GetNavigator() == &other && &other != &view;
    });
}

DMFrameViewBase* FindPairedView(DMFrameViewBase& view) {
    if (!GetViewingToolSettings().isPairedMode || !view.GetPlace() || !ShowsBreast(view))
        return nullptr;
    DMLumedraDoc& document = view.GetLumedraDocument();
    const auto beside = FindPlaceBeside(*view.GetPlace(), document.GetDisplaySets().GetHangingProtocol());
    for (platform::View* const each : document.GetViews())
        if (auto* const other = dynamic_cast<DMFrameViewBase*>(each);
            other && beside && other->GetPlace() == beside && ShowsBreast(*other))
            return other;
    return nullptr;
}

POINT FindSamePlace(const DMFrameViewBase& view, POINT point, const DMFrameViewBase& other) {
    const SIZE size = view.GetPixelManager().GetViewportSize(), otherSize = other.GetPixelManager().GetViewportSize();
    const auto scale = [](LONG place, LONG length, LONG otherLength) {
        return std::lround(static_cast<double>(place) * otherLength / std::max<LONG>(length, 1));
    };
    const auto x = static_cast<LONG>(scale(point.x, size.cx, otherSize.cx));
    return {AreMirrored(view, other) ? otherSize.cx - x : x, static_cast<LONG>(scale(point.y, size.cy, otherSize.cy))};
}

bool AreMirrored(const DMFrameViewBase& view, const DMFrameViewBase& other) {
    if (&view == &other || !ShowsBreast(view) || !ShowsBreast(other))
        return false;
    const BreastSide side = GetShownBreastSide(view), otherSide = GetShownBreastSide(other);
    return side != BreastSide::Unknown && otherSide != BreastSide::Unknown && side != otherSide;
}
