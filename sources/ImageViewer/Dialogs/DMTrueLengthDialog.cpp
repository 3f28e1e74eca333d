#include "ImageViewer/Dialogs/DMTrueLengthDialog.h"

#include <QLabel>
#include <QLineEdit>

#include <cmath>

namespace {

constexpr int lengthEdit = 6209;

}

DMTrueLengthDialog::DMTrueLengthDialog(QWidget* parent) : Dialog("True Length", parent) {
    SetContent(Row({New<QLabel>(0, "Length or diameter in millimetres:"), New<QLineEdit>(lengthEdit)}));
}

void DMTrueLengthDialog::OnOK() {
    const QString text = Control<QLineEdit>(lengthEdit)->text().remove("mm").trimmed().replace(',', '.');
    bool isNumber = false;
    millimetres = text.toDouble(&isNumber);
    if (isNumber && millimetres > 0 && std::isfinite(millimetres))
        EndDialog(platform::IDOK);
    else
        Refuse(lengthEdit, "Please enter a number above 0.");
}
