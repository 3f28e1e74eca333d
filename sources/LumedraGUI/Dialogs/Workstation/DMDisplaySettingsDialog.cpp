#include "LumedraGUI/Dialogs/Workstation/DMDisplaySettingsDialog.h"

#include "Platform/Commands/HandlerGuard.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QLayout>
#include <QListWidget>
#include <QRadioButton>

namespace {

constexpr int indentation = 24;

// Of the buttons of a group one is on.
void MakeExclusive(QWidget& dialog, std::initializer_list<QAbstractButton*> buttons) {
    auto* group = new QButtonGroup(&dialog);
    for (auto* button : buttons)
        group->addButton(button);
}

} // namespace

DMDisplaySettingsDialog::DMDisplaySettingsDialog(DMMonitorSetting settings, QWidget* parent)
    : Dialog("Display Settings", parent),
      settings(std::move(settings)),
      monitors(New<QListWidget>(6574)),
      directDraw(New<QRadioButton>(6578, "Smooth images (default)")),
      gdi(New<QRadioButton>(6582, "Faster images: pixels are repeated up to double size")),
      grayScale(New<QRadioButton>(6583, "Gray scale images")),
      colour(New<QRadioButton>(6577, "Color images (default)")),
      fast(New<QCheckBox>(6512, "Smooth as well, with less memory")) {
    MakeExclusive(*this, {directDraw, gdi});
    MakeExclusive(*this, {grayScale, colour});
    monitors->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);
    auto* gdiChoices = Column({grayScale, colour, fast});
    gdiChoices->setContentsMargins(indentation, 0, 0, 0);
    SetContent(Column({monitors, directDraw, gdi, gdiChoices}));

    connect(monitors, &QListWidget::currentRowChanged, this, platform::Guarded([this] { ShowSelectedMonitor(); }));
    for (const int button : {6578, 6582, 6583, 6577, 6512}) {
        OnClick(button, [this] {
            EnableChoices();
            StoreSelectedMonitor();
        });
    }
}

bool DMDisplaySettingsDialog::OnInitDialog() {
    for (const auto& monitor : monitorManager.GetMonitors())
        monitors->addItem(QString::fromStdString(monitor.name));
    monitors->setCurrentRow(0);
    return true;
}

void DMDisplaySettingsDialog::ShowSelectedMonitor() {
    const int row = monitors->currentRow();
    if (row < 0)
        return;
    const auto& monitor = monitorManager.GetMonitor(static_cast<std::size_t>(row));
    const auto record = settings.GetByName(monitor.name);
    const bool hasColours = monitor.bitsPerPixel != 8;
    directDraw->setEnabled(hasColours);
    (record.useDirectDraw && hasColours ? directDraw : gdi)->setChecked(true);
    (record.draw8Bits || !hasColours ? grayScale : colour)->setChecked(true);
    fast->setChecked(record.useFast);
    EnableChoices();
}

void DMDisplaySettingsDialog::StoreSelectedMonitor() {
    if (const auto* item = monitors->currentItem())
        settings.AddOrReplace({.name = item->text().toStdString(),
                               .draw8Bits = grayScale->isChecked(),
                               .useDirectDraw = directDraw->isChecked(),
                               .useFast = fast->isChecked()});
}

// Those below the faster images are for them alone.
void DMDisplaySettingsDialog::EnableChoices() {
    grayScale->setEnabled(gdi->isChecked());
    colour->setEnabled(gdi->isChecked() && directDraw->isEnabled());
    fast->setEnabled(gdi->isChecked());
}
