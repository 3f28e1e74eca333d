#include "LumedraGUI/Controls/DMProgressBar.h"

#include "Platform/Texts/StringTable.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QStatusBar>

DMProgressBar::DMProgressBar(QStatusBar& statusBar, int widthShare)
    : QWidget(&statusBar), statusBar(statusBar), text(new QLabel(this)), bar(new QProgressBar(this)) {
    bar->setTextVisible(false);
    QSizePolicy policy = bar->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // else images would move whenever it comes or goes
    bar->setSizePolicy(policy);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(4, 1, 0, 1); // where messages begin, too
    row->setSpacing(4 * fontMetrics().horizontalAdvance(' '));
    row->addWidget(text);
    row->addWidget(bar, widthShare);
    row->addStretch(100 - widthShare);
    statusBar.insertWidget(0, this, 1);
    End();
}

void DMProgressBar::Show(const std::string& label, int position, int total) {
    bar->setRange(0, total);
    bar->setValue(position);
    text->setText(QString::fromStdString(label + "( " + std::to_string(position) + "/" + std::to_string(total) + " )"));
    statusBar.clearMessage(); // what a button is for; it would stand in the same place
    bar->show();
}

void DMProgressBar::End() {
    constexpr unsigned idleText = 57345; // "For Help, press F1"
    text->setText(QString::fromStdString(platform::LoadString(idleText)));
    bar->hide();
}
