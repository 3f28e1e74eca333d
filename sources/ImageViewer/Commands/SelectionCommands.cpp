#include "ImageViewer/Commands/SelectionCommands.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Commands/StudyQuestions.h"
#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/Reports/DMLumedraAddCommentaryDialog.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/WeakPointer.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/Workflows/ImageChanges.h"

namespace {

// Also while its archive does not answer, which then gets the mark later.
bool IsDiagnosed(const DMDicomTreeElement& study, DMLumedraDoc& document) {
    const auto toStore = document.GetOperations().GetAttributeWriter().GetValueToStore(study, tag::Diagnosed);
    return (toStore ? toStore : study.GetAttributeValue(tag::Diagnosed)) == "Y";
}

bool IsDiagnosed(const DMFrameView& view) {
    return IsDiagnosed(*view.GetCurrentImage()->GetAncestor(level::Study), view.GetLumedraDocument());
}

// 0 stands for all of the image, as for a movie that plays.
int GetFrameInQuestion(DMFrameView& view) {
    const bool isOneOfSeveral = view.GetCurrentImage()->GetFrameList()->GetFrameCount() > 1;
    return isOneOfSeveral && !view.GetState().IsAnimated() ? view.GetState().GetFrame().GetFrameNumber() : 0;
}

std::string DescribePatient(const DMDicomTreeElement& study) {
    const auto getValue = [&](std::uint32_t tag) {
        return study.GetAttributeValue(tag, Relatives::Ancestors).value_or("");
    };
    return FormatPatient(getValue(tag::PatientName), getValue(tag::PatientID));
}

std::string Join(const std::vector<std::string>& studies) {
    std::string names;
    for (const auto& study : studies)
        names += (names.empty() ? "" : ", ") + study;
    return names;
}

// "Doe, John (4711), study of 24-12-2026 09:15: marked as diagnosed", or which others of the patient are not
std::string DescribeMark(const DMDicomTreeElement& study, bool isDiagnosed, const std::vector<std::string>& unread) {
    constexpr unsigned othersNotDiagnosed = 6238, diagnosed = 6251, notDiagnosed = 6252;
    if (unread.empty())
        return platform::FormatString(isDiagnosed ? diagnosed : notDiagnosed, {DescribeStudy(study)});
    return platform::FormatString(othersNotDiagnosed, {DescribePatient(study), Join(unread)});
}

// An information system may have ordered a part only of what the patient had.
std::string DescribeEarlierStudies(const ImageChanges& changes, DMLumedraDoc& document) {
    constexpr unsigned earlierStudies = 6256;
    return changes.earlierStudies.empty() || document.GetWorkList().IsFromOrder()
               ? ""
               : platform::FormatString(earlierStudies, {Join(changes.earlierStudies)});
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
    DMFrameView* const found = FindViewOfStudy(view);
    if (!found)
        return (void)platform::ShowMessageBox(
            "No study has been marked as diagnosed: this viewport is empty. Click an image of the study first.");
    DMFrameView& marked = *found;
    const bool wasDiagnosed = IsDiagnosed(marked);
    const platform::WeakPointer<DMDicomTreeElement> asked(marked.GetCurrentImage()->GetAncestor(level::Study));
    ImageChanges changes;
    const bool isWanted = wasDiagnosed ? WithdrawsDiagnosed(marked)
                                       : IsStudyMeant(marked, text::MarkPriorDiagnosed) && IsStudyRead(marked) &&
                                             IsStudyUnchanged(marked, changes);
    DMDicomTreeElement* const study = asked.Get();
    const bool isDiagnosed = wasDiagnosed != isWanted;
    if (!study || !(isWanted || isDiagnosed))
        return;
    DMLumedraDoc& document = view.GetLumedraDocument();
    const auto isUnread = [&](const DMDicomTreeElement& other) {
        return !IsDiagnosed(other, document) &&
               !changes.readStudies.contains(other.GetAttributeValue(tag::StudyInstanceUID).value_or(""));
    };
    auto& unread = changes.otherStudies;
    if (isDiagnosed) // by a colleague, too, who has not read all of that day
        std::ranges::move(DescribeOtherStudiesOfSameDay(*study, isUnread), std::back_inserter(unread));
    const std::string earlier = DescribeEarlierStudies(changes, document);
    ShowNoteOnMark(DescribeMark(*study, isDiagnosed, unread) + earlier, document);
    if (isWanted)
        document.MarkDiagnosed(*study, isDiagnosed, changes,
                               [&document, note = earlier.empty() ? "" : DescribePatient(*study) + earlier] {
                                   ShowNoteOnMark(note, document);
                               });
}

// So the user sees that it is done.
void SelectionCommands::OnUpdateMarkDiagnosed(platform::CommandState& state) {
    const DMFrameView* const marked = FindViewOfStudy(view);
    state.enabled = marked || view.GetLumedraDocument().AreImagesShownOrComing();
    state.checked = marked && IsDiagnosed(*marked);
}

void SelectionCommands::OnUpdateShownImage(platform::CommandState& state) {
    state.enabled = view.GetCurrentImage() != nullptr;
}
