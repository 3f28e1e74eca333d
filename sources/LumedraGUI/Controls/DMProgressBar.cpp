#include "LumedraGUI/Controls/DMProgressBar.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QStatusBar>

DMProgressBar::DMProgressBar(QStatusBar& statusBar, int widthShare)
    : QWidget(&statusBar), statusBar(statusBar), text(new QLabel(this)), bar(new QProgressBar(this)) {
    bar->setTextVisible(false);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 1, 0, 1);
    row->setSpacing(4 * fontMetrics().horizontalAdvance(' '));
    row->addWidget(text);
    row->addWidget(bar, widthShare);
    row->addStretch(100 - widthShare);
    statusBar.insertWidget(0, this, 1);
    hide();
}

void DMProgressBar::Show(const std::string& label, int position, int total) {
    bar->setRange(0, total);
    bar->setValue(position);
    text->setText(QString::fromStdString(label + "( " + std::to_string(position) + "/" + std::to_string(total) + " )"));
    statusBar.clearMessage(); // what a button is for; it would stand in the same place
    show();
}

void DMProgressBar::End() {
    hide();
}
