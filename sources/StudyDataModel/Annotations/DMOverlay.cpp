#include "StudyDataModel/Annotations/DMOverlay.h"

bool DMOverlay::AddAnnotation(std::unique_ptr<DMAnnotation> annotation) {
    if (!annotation)
        return false;
    annotations.push_back(std::move(annotation));
    return true;
}

bool DMOverlay::RemoveAnnotation(DMAnnotation* annotation) {
    return std::erase_if(annotations, [&](const auto& own) { return own.get() == annotation; }) > 0;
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
