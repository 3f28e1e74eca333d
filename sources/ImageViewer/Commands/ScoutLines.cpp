#include "ImageViewer/Commands/ScoutLines.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Tools/ScoutLineTool.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Annotations/DMScoutLinesOverlay.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"

#include <cmath>

ScoutLines::ScoutLines(DMFrameView& view) : ViewportCommands(view) {}

ScoutLines::~ScoutLines() = default;

void ScoutLines::OnUpdate(int hint, platform::Payload* payload) {
    switch (hint) {
    case hint::CrossSectionChanged:
    case hint::CrossSectionActivated:
        return ShowLinesOf(GetPayload<DMDisplaySetHint>(payload));
    case hint::CrossSectionMoved:
    case hint::ScoutLineMoved: // on another localizer
        return MoveTo(GetPayload<DMScoutHint>(payload).slice);
    case hint::DisplaySetsChanged: {
        const auto& changed = GetPayload<DMDisplaySetVectorHint>(payload).displaySets;
        if (std::ranges::find(changed, displaySet.lock().get()) != changed.end())
            TakeNewSlices();
        return;
    }
    case hint::ElementsRemoved:
        slices.ReleaseElementsBelow(GetPayload<DMRemovalHint>(payload).ancestor);
        slicesTaken = 0;
        return Rebuild();
    }
}

void ScoutLines::ShowLinesOf(const DMDisplaySetHint& hint) {
    if (!hint.displaySet || hint.displaySet == displaySet.lock().get())
        return;
    displaySet = hint.displaySet->weak_from_this();
    slicesTaken = 0;
    series = hint.displaySet->GetSeries()->GetAttributeValue(tag::SeriesInstanceUID).value_or("");
    if (auto* const sender = dynamic_cast<DMFrameViewBase*>(hint.sender))
        slices = sender->GetFrameList();
    Rebuild();
}

void ScoutLines::OnFrameChanged() {
    Rebuild(); // the lines belong to the localizer
}

void ScoutLines::Rebuild() {
    const bool hadLines = std::exchange(overlay, nullptr) != nullptr;
    if (CrossesCurrentSlice()) {
        overlay = std::make_shared<DMScoutLinesOverlay>(&view.GetState().GetFrame(), &slices);
        overlay->SetMarkEnds(true);
    }
    view.GetState().SetOverlay(OverlayType::ScoutLines, overlay);
    if (overlay || hadLines)
        view.Redraw();
    if (!overlay)
        return;
    HighlightCurrentSlice();
    DMStringHint hint(series);
    view.GetLumedraDocument().UpdateAllViews(&view, hint::ScoutLinesComputed, &hint);
}

// A survey may have slices in all planes.
bool ScoutLines::CrossesCurrentSlice() const {
    const DMFrame& localizer = view.GetState().GetFrame();
    const DMFrame* const slice = slices.GetCurrentFrame() ? slices.GetCurrentFrame() : slices.GetFirstFrame();
    const bool isOfSlices = displaySet.lock().get() == view.GetDisplaySet();
    return localizer.IsValid() && !isOfSlices && slice && AreCrossing(localizer.GetSlice(), slice->GetSlice());
}

void ScoutLines::TakeNewSlices() {
    const auto set = displaySet.lock();
    for (; slicesTaken < set->GetFrameCount(); ++slicesTaken) {
        const DMFrame* const frame = set->GetFrameList().GetFrame(slicesTaken);
        if (slices.ContainsFrame(*frame))
            continue;
        slices.AddFrame(std::make_unique<DMFrame>(*frame));
        try {
            if (overlay)
                overlay->AddScoutLine(frame);
        } catch (const DMException& exception) {
            LogException(LogLevel::Error, exception); // it has no line; the others are of use
        }
    }
    if (!overlay)
        return Rebuild();
    HighlightCurrentSlice();
}

void ScoutLines::MoveTo(const DMFrame& slice) {
    if (!slices.ContainsFrame(slice))
        return;
    slices.SetCurrentFrame(slice);
    if (CrossesCurrentSlice() != (overlay != nullptr))
        Rebuild();
    else if (overlay)
        HighlightCurrentSlice();
}

void ScoutLines::HighlightCurrentSlice() {
    overlay->MarkFirstAndLastScoutLines(); // one of them may be the current one
    if (const DMFrame* const current = slices.GetCurrentFrame())
        overlay->SelectScoutLineOfFrame(*current);
    overlay->HighlightCurrentScoutLine();
    view.Redraw();
}

// The mouse

int ScoutLines::GetTolerance() const {
    constexpr float pixels = 4;
    return std::max(1, static_cast<int>(std::lround(pixels / view.GetState().GetZoomFactor())));
}

bool ScoutLines::IsOnLine(POINT point) const {
    return overlay && view.GetState().IsOverlayShown(OverlayType::ScoutLines) &&
           overlay->AnnotationAt(view.GetState().ToOverlayPoint(point), GetTolerance(), false, {});
}

std::unique_ptr<MouseTool> ScoutLines::TakeMouse(Qt::MouseButton button, POINT point, Qt::KeyboardModifiers) {
    if (button != Qt::LeftButton || !IsOnLine(point))
        return nullptr;
    return std::make_unique<ScoutLineTool>(*this);
}

void ScoutLines::GoToLineAt(POINT point) {
    if (!overlay)
        return;
    const POINT place = view.GetState().ToOverlayPoint(point);
    auto* const line = dynamic_cast<DMScoutLineAnnotation*>(overlay->AnnotationAt(place, GetTolerance(), false, {}));
    const DMFrame slice = overlay->GetFrameOfScoutLine(line);
    if (!line || line == overlay->GetCurrentScoutLine() || !slices.ContainsFrame(slice))
        return;
    overlay->SetCurrentScoutLine(line);
    overlay->HighlightCurrentScoutLine();
    view.Redraw();
    DMScoutHint hint(slice);
    view.GetLumedraDocument().UpdateAllViews(&view, hint::ScoutLineMoved, &hint);
}
