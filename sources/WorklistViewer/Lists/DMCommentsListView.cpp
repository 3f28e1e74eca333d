#include "WorklistViewer/Lists/DMCommentsListView.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/Drawing/Fonts.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "WorklistViewer/Lists/ReadDocumentContent.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr unsigned commentsTitle = 7013;

// In the study of the comment; null when the list does not have it.
const DMDicomTreeElement* FindImage(const DMDicomTreeElement& comment, const std::string& uid) {
    for (const auto& series : comment.GetAncestor(level::Study)->GetChildren())
        for (const auto& image : series->GetChildren())
            if (image->GetAttributeValue(tag::SOPInstanceUID) == uid)
                return image.get();
    return nullptr;
}

std::string GetValue(const DMDicomTreeElement& comment, std::uint32_t tag, ValueForm form = ValueForm::Stored) {
    return comment.GetAttributeValue(tag, Relatives::None, form).value_or("");
}

} // namespace

DMCommentsListView::DMCommentsListView(const platform::CreateContext& context, QWidget* parent)
    : DMDicomAttributesListView(context, parent, level::Image, commentsTitle, 5100, {}) {
    HideCaption();
    ReportOptions options = GetReportCtrl().GetReportOptions();
    options.previews = true;
    GetReportCtrl().SetReportOptions(options);
    GetReportCtrl().ModifyReportStyle(ReportVerticalGrid, ReportSingleSelection);
}

std::vector<std::uint32_t> DMCommentsListView::GetDefaultColumns() const {
    return {tag::CodeMeaning, tag::ContentDate, tag::PatientName, tag::PersonName, tag::TextValue};
}

DMDicomAttributesListView::Elements DMCommentsListView::CollectRows() const {
    Elements comments;
    for (const auto* const study : GetLumedraDocument().GetCurrentWorkList().GetSelectedStudies())
        for (const auto& series : study->GetChildren())
            if (HasModality(*series, {"KO"}))
                std::ranges::transform(series->GetChildren(), std::back_inserter(comments),
                                       &std::unique_ptr<DMDicomTreeElement>::get);
    return comments;
}

void DMCommentsListView::FillRow(ElementColumns::Row& row, int item) {
    const auto* const image = dynamic_cast<const DMImage*>(GetRows()[item]);
    comments.resize(static_cast<std::size_t>(item) + 1);
    comments[item] = image && image->GetDataset() ? ReadDocumentContent(*image->GetDataset())
                                                  : std::map<std::uint32_t, std::string>();
    for (auto& [tag, value] : comments[item]) {
        value = DMDicomAttribute(tag, value).GetDisplayValue();
        if (const int column = GetColumns().Find(tag); column >= 0 && row[column].text.value_or("").empty())
            row[column].text = value;
    }
    // A later comment may correct an earlier one: those that are alike in the column by which the user sorts follow
    // each other as they were written.
    const std::string written =
        GetValue(*GetRows()[item], tag::ContentDate) + GetValue(*GetRows()[item], tag::ContentTime);
    for (auto& cell : row)
        cell.sortText = cell.sortText.value_or(cell.text.value_or("")) + '\n' + written;
}

void DMCommentsListView::OnUpdate(View* sender, int hint, platform::Payload* payload) {
    DMDicomAttributesListView::OnUpdate(sender, hint, payload);
    switch (hint) {
    case hint::KeyObjectLoaded:
        RefreshRows();
        SortAnew();
        break;
    case hint::ElementsLoaded:
    case hint::SelectionChanged:
    case hint::ViewersShown: // for which all loading was cancelled
    case hint::WorkListShown:
        LoadComments();
        break;
    }
}

void DMCommentsListView::showEvent(QShowEvent* event) {
    DMDicomAttributesListView::showEvent(event);
    LoadComments();
}

// Rows that are there already keep their places otherwise, and it is only known now when they were written.
void DMCommentsListView::SortAnew() {
    CReportCtrl& list = GetReportCtrl();
    list.SortByColumn(list.GetSortColumn(), list.GetColumns().IsSortAscending());
}

// What could not be loaded is not asked for again.
void DMCommentsListView::LoadComments() {
    Elements missing;
    std::ranges::copy_if(GetRows(), std::back_inserter(missing), [](const DMDicomTreeElement* element) {
        const auto* const image = dynamic_cast<const DMImage*>(element);
        return image && !image->GetDataset() && image->GetInvalidReason().empty();
    });
    DMLumedraDoc& document = GetLumedraDocument();
    for (const auto& operation : document.GetOperations().GetRunning())
        std::erase_if(missing, [&](const auto* element) { return operation->IsAbout(*element); });
    if (!missing.empty() && isVisible())
        DMLumedraWorkflow(document.GetOperations().CreateObserver())
            .LoadImages(missing, *document.GetPACSProfileManager().GetSelectedProfile());
}

// A comment in the row

std::string DMCommentsListView::Describe(int item, const std::string& heading) const {
    const auto get = [&](std::uint32_t tag) {
        const auto found = comments[item].find(tag);
        return found == comments[item].end() ? std::string() : found->second;
    };
    std::string place;
    if (const auto* const image = FindImage(*GetRows()[item], get(tag::ReferencedSOPInstanceUID)))
        place = "Series    : " + DescribePlace(LeadingInteger(get(tag::ReferencedFrameNumber)), *image) + "\n";
    const std::string written = GetValue(*GetRows()[item], tag::ContentDate, ValueForm::Display) + " " +
                                GetValue(*GetRows()[item], tag::ContentTime, ValueForm::Display);
    return "Author    : " + get(tag::PersonName) + "\nWritten   : " + written + "\n" + place + heading +
           get(tag::TextValue);
}

// As much of it as is seen without scrolling
QRect DMCommentsListView::GetPreviewPart(const QRect& preview) {
    constexpr int indentation = 40, margin = 2;
    const int width = std::min(preview.width(), GetReportCtrl().viewport()->width());
    return {preview.left() + indentation, preview.top() + margin, width - 2 * indentation,
            preview.height() - 2 * margin};
}

bool DMCommentsListView::OnLButtonDown(const structREPORTNOTIFY& click) {
    if (click.item < 0)
        return false;
    CReportCtrl& list = GetReportCtrl();
    int height = 0;
    if (list.GetRowRecord(click.item).previewHeight == 0) {
        const QRect row(0, 0, list.GetColumns().GetTotalWidth(), 0);
        const QRect part = GetPreviewPart(row);
        height = platform::MeasureText(list.font(), Describe(click.item, "Comment: "), part.width()).cy - part.height();
    }
    list.SetItemInfo({.item = click.item, .previewHeight = height});
    return false;
}

void DMCommentsListView::OnDrawPreview(const structDRAWNOTIFY& preview) {
    const bool isSelected = preview.info.state.value_or(0) & ReportSelected;
    preview.painter.setPen(palette().color(isSelected ? QPalette::HighlightedText : QPalette::Text));
    platform::DrawText(preview.painter, Describe(preview.info.item, "Comment: "),
                       platform::ToRect(GetPreviewPart(preview.rect)), {.ellipsis = true, .wordBreak = true});
}

bool DMCommentsListView::OnLButtonDblClk(const structREPORTNOTIFY& click) {
    if (click.item >= 0)
        platform::ShowMessageBox({.text = Describe(click.item, "Comments: \n\n"),
                                  .icon = platform::MessageBoxIcon::Information,
                                  .caption = platform::LoadString(commentsTitle)});
    return true;
}
