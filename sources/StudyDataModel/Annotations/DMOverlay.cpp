#include "StudyDataModel/Annotations/DMOverlay.h"

#include <algorithm>

bool DMOverlay::AddAnnotation(std::unique_ptr<DMAnnotation> annotation) {
    if (!annotation)
        return false;
    annotations.push_back(std::move(annotation));
    return true;
}

std::unique_ptr<DMAnnotation> DMOverlay::RemoveAnnotation(const DMAnnotation* annotation) {
    const auto place = std::ranges::find(annotations, annotation, &std::unique_ptr<DMAnnotation>::get);
    if (place == annotations.end())
        return nullptr;
    auto removed = std::move(*place);
    annotations.erase(place);
    return removed;
}

DMAnnotation* DMOverlay::AnnotationAt(POINT point, int tolerance, bool filter, const TextPlaces& texts,
                                      int frame) const {
    for (const auto& annotation : annotations) {
        if (!annotation->IsOnFrame(frame) || !IsSelectable(*annotation, filter))
            continue;
        if (DMAnnotation* hit = annotation->HitTestAnnotation(point, tolerance, texts))
            return hit;
    }
    return nullptr;
}

bool DMOverlay::IsSelectable(const DMAnnotation& annotation, bool filter) const {
    return !filter || annotation.IsSelectable();
}

bool DMOverlay::TrackAdjustmentPoints(POINT point, int frame) {
    bool changed = false;
    for (const auto& annotation : annotations)
        changed |= annotation->IsOnFrame(frame) && annotation->UpdateCurrentAdjustmentPoint(point);
    return changed;
}
