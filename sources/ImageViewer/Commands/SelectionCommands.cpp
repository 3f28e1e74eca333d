#include "ImageViewer/Commands/SelectionCommands.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Commands/StudyQuestions.h"
#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/MarkedStudies.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/Reports/DMLumedraAddCommentaryDialog.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/WeakPointer.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"
#include "StudyDataModel/Images/DMFrameSelection.h"

namespace {

// Also while its archive does not answer, which then gets the mark later.
bool IsDiagnosed(const DMDicomTreeElement& study, DMLumedraDoc& document) {
    const auto toStore = document.GetOperations().GetAttributeWriter().GetValueToStore(study, tag::Diagnosed);
    return (toStore ? toStore : study.GetAttributeValue(tag::Diagnosed)) == "Y";
}

// 0 stands for all of the image, as for a movie that plays.
int GetFrameInQuestion(DMFrameView& view) {
    const bool isOneOfSeveral = view.GetCurrentImage()->GetFrameList()->GetFrameCount() > 1;
    return isOneOfSeveral && !view.GetState().IsAnimated() ? view.GetState().GetFrame().GetFrameNumber() : 0;
}

// In each window, as the next study may be marked in another. It is still there when the user has gone on to the next
// patient.
void ShowNoteOnMark(const std::string& text, const DMLumedraDoc& document) {
    for (platform::View* const view : document.GetViews())
        if (auto* const window = dynamic_cast<DMImageViewerFrameWnd*>(view->GetParentFrame()))
            window->ShowNoteOnMark(text);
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
    if (modifiers.testFlag(Qt::ShiftModifier))
        selection.ExtendSelection(frame, view.GetNavigator().GetFrameList());
    else if (modifiers.testFlag(Qt::ControlModifier))
        selection.ToggleFrame(frame);
    else
        selection.SelectFrame(frame);
    TellSelection();
}

// The sender of a hint does not get it.
void SelectionCommands::TellSelection() {
    view.GetLumedraDocument().UpdateAllViews(&view, hint::FrameSelectionChanged);
    view.ShowSelection();
}

void SelectionCommands::OnSelectAll() {
    DMFrameSelection& selection = view.GetLumedraDocument().GetFrameSelection();
    if (selection.GetCount() == 1) // by a click, perhaps in another viewport
        selection.Clear();
    selection.SelectAll(view.GetNavigator().GetFrameList(), view.GetDisplaySet()->weak_from_this());
    TellSelection();
}

void SelectionCommands::OnUpdateSelectAll(platform::CommandState& state) {
    DMLumedraDoc& document = view.GetLumedraDocument();
    const DMDisplaySet* const set = view.GetDisplaySet();
    state.enabled = set && (!document.GetDisplaySets().HasAllImages(*set->GetSeries()) ||
                            !document.GetFrameSelection().AreAllSelected(view.GetNavigator().GetFrameList()));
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

// Who also opens the next patient in one go must not leave this one unmarked without a word.
void SelectionCommands::OnMarkDiagnosed() {
    constexpr unsigned diagnosed = 6251, notDiagnosed = 6252;
    DMLumedraDoc& document = view.GetLumedraDocument();
    const platform::WeakPointer<DMDicomTreeElement> meant(FindStudyMeant(view));
    if (!meant.Get())
        return (void)platform::ShowMessageBox("No study was marked. Click an image of the study.");
    const bool wasDiagnosed = IsDiagnosed(*meant.Get(), document);
    StudyNews news;
    const bool isWanted =
        wasDiagnosed ? ConfirmsLossOfMark(*meant.Get(), document) : ConfirmsMark(*meant.Get(), document, news);
    DMDicomTreeElement* const study = meant.Get();
    if (!isWanted || !study)
        return;
    const auto note = platform::FormatString(wasDiagnosed ? notDiagnosed : diagnosed, {DescribeStudy(*study)});
    document.MarkDiagnosed(*study, !wasDiagnosed, [&document, note] { ShowNoteOnMark(note, document); });
    if (wasDiagnosed)
        document.GetMarkedStudies().Forget(*study);
    else if (news.isTold)
        document.GetMarkedStudies().Add(*study,
                                        *document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation(),
                                        std::move(news.newImages));
}

// So the user sees that it is done.
void SelectionCommands::OnUpdateMarkDiagnosed(platform::CommandState& state) {
    DMLumedraDoc& document = view.GetLumedraDocument();
    const DMDicomTreeElement* const study = FindStudyMeant(view);
    state.enabled = study || document.AreImagesShownOrComing();
    state.checked = study && IsDiagnosed(*study, document);
}

void SelectionCommands::OnUpdateShownImage(platform::CommandState& state) {
    state.enabled = view.GetCurrentImage() != nullptr;
}
