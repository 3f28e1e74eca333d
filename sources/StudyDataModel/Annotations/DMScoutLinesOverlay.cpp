#include "StudyDataModel/Annotations/DMScoutLinesOverlay.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Conversions.h"
#include "StudyDataModel/Images/DMFrameList.h"

#include <cmath>

namespace {

std::string GetPlace(const DMFrame& frame) {
    return frame.GetAttributeValue(tag::ImagePositionPatient).value_or("") + " " +
           frame.GetAttributeValue(tag::ImageOrientationPatient).value_or("");
}

// Also slices that are tilted against each other, as those through the discs of a spine
bool HaveCommonPlane(const Slice& slice, const Slice& other) {
    constexpr double leastCosine = 0.5; // 60 degrees
    return std::abs(slice.normal.Dot(other.normal)) > leastCosine;
}

} // namespace

DMScoutLinesOverlay::DMScoutLinesOverlay(const DMFrame* localizerFrame, const DMFrameList* frames)
    : DMOverlay(OverlayType::ScoutLines),
      calculator(localizerFrame),
      localizer(localizerFrame->GetSlice()),
      frameOfReference(GetFrameOfReference(*localizerFrame)),
      localizerTransformation(localizerFrame->GetTransformation()),
      frameList(frames) {
    if (!calculator.HasPixelSpacing())
        LogTrace(LogLevel::Warn, "The scout image has no pixel spacing: it shows no scout lines.\n");
    Rebuild();
}

void DMScoutLinesOverlay::Rebuild() {
    current = first = last = nullptr;
    lines.clear();
    DeleteAll();
    if (!frameList)
        return;
    for (const auto& frame : *frameList)
        if (frame->IsValid()) // the others are added when their image is loaded
            AddScoutLine(frame.get());
}

void DMScoutLinesOverlay::AddScoutLine(const DMFrame* frame) {
    if (!frame || !frame->IsValid())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid frame.\n");
    if (!calculator.HasPixelSpacing() || FindScoutLine(*frame) || !AreCrossing(localizer, frame->GetSlice()) ||
        GetFrameOfReference(*frame) != frameOfReference)
        return;
    const auto toPoint = [&](PointF point) { return PointFToPoint(localizerTransformation.ImageToDisplay(point)); };
    std::array<POINT, 4> corners;
    std::ranges::transform(calculator.ComputeScoutLine(frame), corners.begin(), toPoint);
    const auto [start, end] = calculator.ComputeCut(frame);
    auto line =
        std::make_unique<DMScoutLineAnnotation>(corners, std::array{toPoint(start), toPoint(end)}, *frame, false);
    line->StyleAsNormal();
    lines[{frame->GetImage(), GetPlace(*frame)}] = line.get();
    AddAnnotation(std::move(line));
}

DMScoutLineAnnotation* DMScoutLinesOverlay::FindScoutLine(const DMFrame& frame) const {
    const auto found = lines.find({frame.GetImage(), GetPlace(frame)});
    return found == lines.end() ? nullptr : found->second;
}

DMFrame DMScoutLinesOverlay::GetFrameOfScoutLine(const DMScoutLineAnnotation* line) const {
    return line && FindScoutLine(line->GetSlice()) == line ? line->GetSlice() : DMFrame();
}

void DMScoutLinesOverlay::SelectScoutLineOfFrame(const DMFrame& frame) {
    if (DMScoutLineAnnotation* line = FindScoutLine(frame))
        SetCurrentScoutLine(line);
}

void DMScoutLinesOverlay::SetCurrentScoutLine(DMScoutLineAnnotation* line) {
    if (line != current)
        ClearCurrentScoutLine();
    current = line;
    MarkFirstAndLastScoutLines();
}

void DMScoutLinesOverlay::ClearCurrentScoutLine() {
    ResetScoutLineStyle(std::exchange(current, nullptr));
    MarkFirstAndLastScoutLines();
}

DMScoutLineAnnotation* DMScoutLinesOverlay::HighlightCurrentScoutLine() {
    if (current)
        current->StyleAsCurrent();
    return current;
}

void DMScoutLinesOverlay::MarkFirstAndLastScoutLines() {
    if (!frameList || !markEnds)
        return;
    ResetScoutLineStyle(first);
    ResetScoutLineStyle(last);
    const DMFrame *const firstFrame = frameList->GetFirstFrame(), *const lastFrame = frameList->GetLastFrame();
    const bool isStack = firstFrame && HaveCommonPlane(firstFrame->GetSlice(), lastFrame->GetSlice());
    first = isStack ? FindScoutLine(*firstFrame) : nullptr;
    last = isStack ? FindScoutLine(*lastFrame) : nullptr;
    for (DMScoutLineAnnotation* end : {first, last})
        if (end)
            end->StyleAsEnd();
}

void DMScoutLinesOverlay::ResetScoutLineStyle(DMScoutLineAnnotation* line) {
    if (line)
        line->StyleAsNormal();
}

bool DMScoutLinesOverlay::IsSelectable(const DMAnnotation& annotation, bool filter) const {
    return !filter || &annotation == current;
}
