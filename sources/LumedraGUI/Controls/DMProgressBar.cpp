#include "LumedraGUI/Controls/DMProgressBar.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QStatusBar>

namespace {

constexpr int idle = -1;

struct Progress {
    std::string label;
    int total = idle;
    int steps = 0;
};
Progress progress;

} // namespace

DMProgressBar::DMProgressBar(QStatusBar& statusBar, int widthShare)
    : QWidget(&statusBar), text(new QLabel(this)), bar(new QProgressBar(this)) {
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

void DMProgressBar::Begin(const std::string& label, int total) {
    progress = {label, total, 0};
}

bool DMProgressBar::Step() {
    return ++progress.steps == progress.total;
}

bool DMProgressBar::IsIdle() {
    return progress.total == idle;
}

bool DMProgressBar::IsAtLastStep() {
    return progress.steps >= progress.total - 1;
}

void DMProgressBar::Restart() {
    show();
    UpdateLayout();
}

void DMProgressBar::Show(int position) {
    show();
    bar->setValue(position);
}

void DMProgressBar::UpdateLayout() {
    bar->setRange(0, progress.total);
    bar->setValue(progress.steps);
    text->setText(QString::fromStdString(progress.label + "( " + std::to_string(progress.steps) + "/" +
                                         std::to_string(progress.total) + " )"));
}

void DMProgressBar::End() {
    hide();
    progress.total = idle;
}
