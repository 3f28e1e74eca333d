#include "ImageViewer/Dialogs/DMAnnotationTextDialog.h"

#include <QLineEdit>

namespace {

constexpr int textEdit = 6208;

}

DMAnnotationTextDialog::DMAnnotationTextDialog(QWidget* parent) : Dialog("Text", parent) {
    auto* const edit = New<QLineEdit>(textEdit);
    constexpr int usualLetters = 40;
    edit->setMinimumWidth(usualLetters * fontMetrics().averageCharWidth());
    SetContent(edit);
}

void DMAnnotationTextDialog::OnOK() {
    text = Control<QLineEdit>(textEdit)->text().simplified().toStdString();
    EndDialog(platform::IDOK);
}
