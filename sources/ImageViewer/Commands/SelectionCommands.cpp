#include "ImageViewer/Commands/SelectionCommands.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Commands/StudyQuestions.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/Reports/DMLumedraAddCommentaryDialog.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Images/DMFrameSelection.h"

namespace {

bool IsDiagnosed(const DMImage& image) {
    return image.GetAttributeValue(tag::Diagnosed, Relatives::Ancestors) == "Y";
}

// 0 stands for all of the image, as for a movie that plays.
int GetFrameInQuestion(DMFrameView& view) {
    const bool isOneOfSeveral = view.GetCurrentImage()->GetFrameList()->GetFrameCount() > 1;
    return isOneOfSeveral && !view.GetState().IsAnimated() ? view.GetState().GetFrame().GetFrameNumber() : 0;
}

} // namespace

const platform::CommandMap& SelectionCommands::GetCommandMap() const {
    using Commands = SelectionCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::SelectAll, &Commands::OnSelectAll, &Commands::OnUpdateSelectAll},
            {command::ClearSelection, &Commands::OnClearSelection, &Commands::OnUpdateClearSelection},
            {command::AddComment, &Commands::OnAddComment, &Commands::OnUpdateShownImage},
            {command::MarkDiagnosed, &Commands::OnMarkDiagnosed, &Commands::OnUpdateMarkDiagnosed},
        });
    return map;
}

void SelectionCommands::OnClick(Qt::KeyboardModifiers modifiers) {
    const DMFrame& frame = view.GetState().GetFrame();
    if (!frame.IsValid())
        return;
    DMFrameSelection& selection = view.GetLumedraDocument().GetFrameSelection();
    const DMFrameList& frames = view.GetNavigator().GetFrameList();
    if (modifiers.testFlag(Qt::ShiftModifier))
        selection.ExtendSelection(frame, frames);
    else
        selection.SelectFrame(
            frame, modifiers.testFlag(Qt::ControlModifier) ? SelectAction::Toggle : SelectAction::Select, frames);
    TellSelection();
}

// The sender of a hint does not get it.
void SelectionCommands::TellSelection() {
    view.GetLumedraDocument().UpdateAllViews(&view, hint::FrameSelectionChanged);
    view.ShowSelection();
}

void SelectionCommands::OnSelectAll() {
    view.GetLumedraDocument().GetFrameSelection().SelectFrames(SelectAction::Select,
                                                               view.GetNavigator().GetFrameList());
    TellSelection();
}

void SelectionCommands::OnUpdateSelectAll(platform::CommandState& state) {
    state.enabled = !view.GetLumedraDocument().GetFrameSelection().AreAllSelected(view.GetNavigator().GetFrameList());
}

void SelectionCommands::OnClearSelection() {
    view.GetLumedraDocument().GetFrameSelection().Clear();
    TellSelection();
}

void SelectionCommands::OnUpdateClearSelection(platform::CommandState& state) {
    state.enabled = view.GetLumedraDocument().GetFrameSelection().GetCount() > 0;
}

void SelectionCommands::OnAddComment() {
    DMLumedraAddCommentaryDialog(view.GetLumedraDocument(), *view.GetCurrentImage(), GetFrameInQuestion(view), &view)
        .DoModal();
}

void SelectionCommands::OnMarkDiagnosed() {
    const bool wasDiagnosed = IsDiagnosed(*view.GetCurrentImage());
    const bool isWanted =
        wasDiagnosed ? WithdrawsDiagnosed(view)
                     : IsStudyMeant(view, text::MarkPriorDiagnosed) && IsStudyRead(view) && IsStudyUnchanged(view);
    if (!isWanted)
        return;
    view.GetLumedraDocument().MarkDiagnosed(*view.GetCurrentImage()->GetAncestor(level::Study), !wasDiagnosed);
}

// So the user sees that it is done.
void SelectionCommands::OnUpdateMarkDiagnosed(platform::CommandState& state) {
    const DMImage* const image = view.GetCurrentImage();
    state.enabled = image != nullptr;
    state.checked = image && IsDiagnosed(*image);
}

void SelectionCommands::OnUpdateShownImage(platform::CommandState& state) {
    state.enabled = view.GetCurrentImage() != nullptr;
}
