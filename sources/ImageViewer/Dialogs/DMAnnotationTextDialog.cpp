#include "ImageViewer/Dialogs/DMAnnotationTextDialog.h"

#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraInfrastructure/Errors/MissedMessages.h"
#include "StudyDataModel/Images/DMFrame.h"

#include <QLineEdit>

namespace {

constexpr int textEdit = 6208;

}

DMAnnotationTextDialog::DMAnnotationTextDialog(const DMImage& image, QWidget* parent)
    : Dialog("Text", parent), place(DescribeStudy(image) + ", series " + DescribeSeries(image)) {
    auto* const edit = New<QLineEdit>(textEdit);
    constexpr int usualLetters = 40;
    edit->setMinimumWidth(usualLetters * fontMetrics().averageCharWidth());
    SetContent(edit);
}

void DMAnnotationTextDialog::OnOK() {
    text = GetEntered();
    EndDialog(platform::IDOK);
}

void DMAnnotationTextDialog::OnInterrupted() {
    if (const std::string unfinished = GetEntered(); !unfinished.empty())
        KeepMissedMessages({"This text was not finished, and is not on the image:\n" + place + ":\n" + unfinished});
}

std::string DMAnnotationTextDialog::GetEntered() const {
    return Control<QLineEdit>(textEdit)->text().simplified().toStdString();
}
