#include "ImageViewer/Dialogs/DMAnnotationTextDialog.h"

#include <QPlainTextEdit>

namespace {

constexpr int textEdit = 6208;

}

DMAnnotationTextDialog::DMAnnotationTextDialog(QWidget* parent) : Dialog("Text", parent) {
    auto* const edit = New<QPlainTextEdit>(textEdit);
    edit->setTabChangesFocus(true);
    SetContent(edit);
}

void DMAnnotationTextDialog::OnOK() {
    text = Control<QPlainTextEdit>(textEdit)->toPlainText().simplified().toStdString();
    EndDialog(platform::IDOK);
}
