#include "LumedraGUI/Dialogs/Searches/DMSearchFilterEditSubDialog.h"

#include <QLineEdit>

DMSearchFilterEditSubDialog::DMSearchFilterEditSubDialog(QWidget& place)
    : DMSearchFilterSubDialog(place), text(New<QLineEdit>(5642)) {
    SetContent(Column({text, platform::Stretch()}));
}

void DMSearchFilterEditSubDialog::SetValues(const std::vector<std::string>& values) {
    text->setText(values.empty() ? QString() : QString::fromStdString(values.front()));
}

std::vector<std::string> DMSearchFilterEditSubDialog::GetValues() const {
    if (text->text().isEmpty())
        return {};
    return {text->text().toStdString()};
}

void DMSearchFilterEditSubDialog::StartTyping() {
    text->setFocus(Qt::TabFocusReason);
}
