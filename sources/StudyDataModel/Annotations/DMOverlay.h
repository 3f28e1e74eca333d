#pragma once

#include "StudyDataModel/Annotations/DMAnnotation.h"
#include "StudyDataModel/Looks/DMPresentationState.h"

#include <list>
#include <memory>

// The annotations that lie over one image or frame. Their order is the order of drawing, of hit tests and of storing.
class DMOverlay {
public:
    using AnnotationList = std::list<std::unique_ptr<DMAnnotation>>;

    explicit DMOverlay(OverlayType overlayType) : type(overlayType) {}
    virtual ~DMOverlay() = default;
    DMOverlay(const DMOverlay&) = delete;
    DMOverlay& operator=(const DMOverlay&) = delete;

    OverlayType GetType() const { return type; }
    const AnnotationList& GetAnnotationList() const { return annotations; }
    std::size_t GetAnnotationCount() const { return annotations.size(); }

    virtual bool AddAnnotation(std::unique_ptr<DMAnnotation> annotation); // false for null
    // Null when it is not there
    virtual std::unique_ptr<DMAnnotation> RemoveAnnotation(const DMAnnotation* annotation);
    void DeleteAll() { annotations.clear(); }

    // The first annotation, or part of one, under the point. With the filter only selectable ones count. Here and
    // below, a frame number leaves out what lies on other frames.
    virtual DMAnnotation* AnnotationAt(POINT point, int tolerance, bool filter, const TextPlaces& texts,
                                       int frame = 0) const;
    virtual bool IsSelectable(const DMAnnotation& annotation, bool filter) const;
    bool TrackAdjustmentPoints(POINT point, int frame = 0); // true when a redraw is due

protected:
    AnnotationList annotations;

private:
    OverlayType type;
};
