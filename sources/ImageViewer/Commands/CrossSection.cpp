#include "ImageViewer/Commands/CrossSection.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Windows/FrameWindow.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"

const CrossSection* CrossSection::leader = nullptr;

// Each monitor has an active viewport. The keys go to one of them.
bool CrossSection::GetsCommands() const {
    return view.isActiveWindow() && view.GetParentFrame()->GetActiveView() == &view;
}

bool CrossSection::ShowsSlices() const {
    const DMFrame* const slice = view.GetFrameList().GetCurrentFrame();
    if (!slice || !view.GetPlace())
        return false;
    const auto& viewPort = view.GetViewPort();
    return !viewPort.IsForLocalizer() ||
           !MatchCriteria(viewPort.mDisplayCriteria.GetCriteria(), {slice->GetImage()}, {});
}

std::string CrossSection::GetSeries() const {
    const DMDisplaySet* const set = view.GetDisplaySet();
    return set ? set->GetSeries()->GetAttributeValue(tag::SeriesInstanceUID).value_or("") : "";
}

void CrossSection::TellDisplaySet(int hint) {
    DMDisplaySetHint payload(view.GetDisplaySet(), view.GetFrameList().GetCurrentIndex(), &view);
    view.GetLumedraDocument().UpdateAllViews(&view, hint, &payload);
}

void CrossSection::TellSlice() {
    DMScoutHint hint(*view.GetFrameList().GetCurrentFrame());
    view.GetLumedraDocument().UpdateAllViews(&view, hint::CrossSectionMoved, &hint);
}

void CrossSection::Lead() {
    if (isLed)
        return;
    leader = this;
    if (!ShowsSlices())
        return;
    TellDisplaySet(hint::CrossSectionActivated);
    TellSlice();
}

void CrossSection::OnFrameChanged() {
    if (!ShowsSlices())
        return;
    if (GetsCommands())
        TellDisplaySet(hint::CrossSectionActivated);
    if (toldDisplaySet.lock().get() != view.GetDisplaySet()) {
        toldDisplaySet = view.GetDisplaySet()->weak_from_this();
        TellDisplaySet(hint::CrossSectionChanged);
    }
    if (!isLed)
        TellSlice();
}

void CrossSection::OnUpdate(int hint, platform::Payload* payload) {
    if (hint == hint::ScoutLinesComputed && GetPayload<DMStringHint>(payload).text == GetSeries() && ShowsSlices()) {
        TellSlice();
    } else if (hint == hint::ImagesReady && leader == this) {
        Lead(); // the slices of another viewport may have come later
    } else if (hint == hint::ScoutLineMoved) {
        const int index = view.GetFrameList().IndexOf(GetPayload<DMScoutHint>(payload).slice);
        if (index < 0)
            return;
        isLed = true;
        view.GoToPlaceOf(static_cast<std::size_t>(index));
        isLed = false;
    }
}
