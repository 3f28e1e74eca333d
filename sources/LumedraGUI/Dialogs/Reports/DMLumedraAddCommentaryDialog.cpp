#include "LumedraGUI/Dialogs/Reports/DMLumedraAddCommentaryDialog.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraGUI/Dialogs/Reports/ReportDialog.h"
#include "Platform/Dialogs/ControlText.h"
#include "Reporting/AddToStudy.h"
#include "Reporting/DMKODataset.h"
#include "Reporting/StoreDocument.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Images/DMImage.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRegularExpressionValidator>

namespace {

enum Controls { textEdit = 6200, authorEdit = 6230, titleCombo };

} // namespace

DMLumedraAddCommentaryDialog::DMLumedraAddCommentaryDialog(DMLumedraDoc& document, const DMImage& image, int frame,
                                                           QWidget* parent)
    : Dialog("Add Comment", parent),
      document(document),
      study(image.GetAncestor(level::Study)),
      comment(std::make_unique<DMKODataset>(image, frame)) {
    auto* const text = New<QPlainTextEdit>(textEdit);
    text->setTabChangesFocus(true);
    auto* const author = New<QLineEdit>(authorEdit);
    author->setValidator(new QRegularExpressionValidator(QRegularExpression(R"([^\\]{0,64})"), author));
    auto* const title = New<QComboBox>(titleCombo);
    for (const ConceptCode& code : DMKODataset::GetDocumentTitles())
        title->addItem(QString::fromStdString(code.meaning));
    const std::string commented =
        DescribeStudy(image, document.GetDisplaySets()) + ", series " + DescribePlace(frame, image);
    SetContent(Column(
        {Explanation(commented), "&Comment:", text, Grid({{"Report &author:", author}, {"Document &title:", title}})}));
}

DMLumedraAddCommentaryDialog::~DMLumedraAddCommentaryDialog() = default;

// What goes wrong is told, and the dialog stays open. The archive may have the comment all the same: what is stored
// once more without a change is the same document.
void DMLumedraAddCommentaryDialog::OnOK() {
    const std::tuple entered(GetText(), platform::GetControlText(*Control(authorEdit)),
                             Control<QComboBox>(titleCombo)->currentIndex());
    if (std::get<0>(entered).empty())
        return (void)Refuse(textEdit, "Please enter a comment.");
    if (std::exchange(content, entered) != entered) {
        std::apply([&](const auto&... values) { comment->SetDocumentContent(values...); }, entered);
        comment->Create();
    }
    sent.emplace(*comment);
    if (!StoreDocument(*comment, document))
        return;
    EndDialog(platform::IDOK);
    if (DMDicomTreeElement* const commented = study.Get())
        AddToStudy(*commented, std::move(comment), document);
}

void DMLumedraAddCommentaryDialog::OnCancel() {
    if (GetText().empty() || ConfirmsDiscardingText())
        Dialog::OnCancel();
}

void DMLumedraAddCommentaryDialog::OnInterrupted() {
    const std::string text = GetText();
    if (text.empty())
        return;
    comment->SetDocumentContent(text, "", 0);
    KeepUnstoredText(*comment);
}

std::string DMLumedraAddCommentaryDialog::GetText() const {
    return Control<QPlainTextEdit>(textEdit)->toPlainText().trimmed().toStdString();
}
