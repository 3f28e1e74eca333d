#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/DMScoutLineAnnotation.h"
#include "StudyDataModel/Annotations/DMScoutLineCalculator.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Images/Slice.h"

#include <map>

class DMFrameList;

// Shows on a localizer where the slices of a series lie, as far as both have the same frame of reference. The line of
// the frame that is being looked at is the current one; those of the first and last frame of a stack can be marked.
class DMScoutLinesOverlay : public DMOverlay {
public:
    // The list, which may be null, must outlive the overlay. A localizer that is not loaded throws DMException; one
    // without a pixel spacing shows no lines.
    DMScoutLinesOverlay(const DMFrame* localizerFrame, const DMFrameList* frames);

    void Rebuild();
    // Frames of one image that lie in the same place share a line. One that is parallel to the localizer would only
    // frame the picture: it has none. One that is not loaded throws.
    void AddScoutLine(const DMFrame* frame);
    DMScoutLineAnnotation* FindScoutLine(const DMFrame& frame) const;
    DMFrame GetFrameOfScoutLine(const DMScoutLineAnnotation* line) const; // without an image when it is none of these

    DMScoutLineAnnotation* GetCurrentScoutLine() const { return current; }
    void SetCurrentScoutLine(DMScoutLineAnnotation* line);
    void SelectScoutLineOfFrame(const DMFrame& frame); // when it has a line
    void ClearCurrentScoutLine();
    DMScoutLineAnnotation* HighlightCurrentScoutLine(); // before drawing

    void SetMarkEnds(bool mark) { markEnds = mark; }
    void MarkFirstAndLastScoutLines();
    static void ResetScoutLineStyle(DMScoutLineAnnotation* line);

    bool IsSelectable(const DMAnnotation& annotation, bool filter) const override; // with the filter: the current one
    // They go with their images.
    std::unique_ptr<DMAnnotation> RemoveAnnotation(const DMAnnotation*) override { return nullptr; }

private:
    DMScoutLineCalculator calculator;
    const Slice localizer;
    const std::string frameOfReference; // of the localizer
    DMTransformation localizerTransformation;
    const DMFrameList* frameList;
    std::map<std::pair<const DMImage*, std::string>, DMScoutLineAnnotation*> lines; // of each place in an image
    DMScoutLineAnnotation* current = nullptr;
    DMScoutLineAnnotation* first = nullptr; // as they are marked
    DMScoutLineAnnotation* last = nullptr;
    bool markEnds = false;
};
