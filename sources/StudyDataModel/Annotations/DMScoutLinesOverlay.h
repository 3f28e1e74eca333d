#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/DMScoutLineAnnotation.h"
#include "StudyDataModel/Annotations/DMScoutLineCalculator.h"
#include "StudyDataModel/DMTransformation.h"

#include <map>

class DMFrame;
class DMFrameList;

// Shows on a localizer where the images of a series lie, as far as both have the same frame of reference. The line of
// the image that is being looked at is the current one; those of the first and last frame can be marked.
class DMScoutLinesOverlay : public DMOverlay {
public:
    // The list, which may be null, must outlive the overlay. A localizer that is not loaded throws DMException; one
    // without a pixel spacing shows no lines.
    DMScoutLinesOverlay(const DMFrame* localizerFrame, const DMFrameList* frames);

    void Rebuild();
    void AddScoutLine(const DMFrame* frame); // an image has one line for all its frames; one not loaded throws
    DMScoutLineAnnotation* FindScoutLine(const DMImage* image) const;
    DMImage* GetImageOfScoutLine(const DMScoutLineAnnotation* line) const; // null when it is none of this overlay

    DMScoutLineAnnotation* GetCurrentScoutLine() const { return current; }
    DMImage* GetCurrentImage() const { return current ? current->GetImage() : nullptr; }
    void SetCurrentScoutLine(DMScoutLineAnnotation* line);
    void SelectScoutLineOfImage(const DMImage* image); // when it has a line
    void ClearCurrentScoutLine();
    DMScoutLineAnnotation* HighlightCurrentScoutLine(); // before drawing

    void SetMarkEnds(bool mark) { markEnds = mark; }
    void MarkFirstAndLastScoutLines();
    static void ResetScoutLineStyle(DMScoutLineAnnotation* line);

    bool IsSelectable(const DMAnnotation& annotation, bool filter) const override; // with the filter: the current one
    bool RemoveAnnotation(DMAnnotation*) override { return false; }                // they go with their images

private:
    DMScoutLineCalculator calculator;
    const std::string frameOfReference; // of the localizer
    DMTransformation localizerTransformation;
    const DMFrameList* frameList;
    std::map<const DMImage*, DMScoutLineAnnotation*> linesByImage;
    DMScoutLineAnnotation* current = nullptr;
    DMScoutLineAnnotation* first = nullptr; // as they are marked
    DMScoutLineAnnotation* last = nullptr;
    bool markEnds = false;
};
