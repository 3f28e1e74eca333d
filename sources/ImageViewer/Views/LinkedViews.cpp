#include "ImageViewer/Views/LinkedViews.h"

#include "ImageViewer/Views/DMFrameViewBase.h"

namespace {

bool areLinked = false;

} // namespace

bool AreViewportsLinked() {
    return areLinked;
}

void LinkViewports(bool linked) {
    areLinked = linked;
}

std::vector<DMFrameViewBase*> FindLinkedViews(const DMFrameViewBase& view) {
    std::vector<DMFrameViewBase*> linked;
    if (areLinked)
        for (platform::View* const each : view.GetDocument()->GetViews())
            if (auto* const other = dynamic_cast<DMFrameViewBase*>(each); other && other != &view)
                if (other->GetCurrentFrame())
                    linked.push_back(other);
    return linked;
}
