#include "ImageViewer/Dialogs/DMConfigureHologicLUTDialog.h"

#include "Platform/Commands/HandlerGuard.h"

#include <QLabel>
#include <QSlider>

#include <cmath>

namespace {

enum Controls { levelSlider = 6330, levelText, contrastSlider, contrastText, applyButton };

constexpr double stepsOfOne = 100; // sliders know whole numbers only

int ToSteps(double value) {
    return static_cast<int>(std::lround(std::min(value * stepsOfOne, 1e9)));
}

} // namespace

DMConfigureHologicLUTDialog::DMConfigureHologicLUTDialog(const DMHologicLUTSetting& edited, Apply apply,
                                                         QWidget* parent)
    : Dialog("Hologic LUT", parent), setting(edited), apply(std::move(apply)) {
    SetContent(Grid({
                   {"&Level:", New<QSlider>(levelSlider), New<QLabel>(levelText)},
                   {"&Contrast:", New<QSlider>(contrastSlider), New<QLabel>(contrastText)},
               }),
               {{platform::IDOK, "OK"}, {platform::IDCANCEL, "Cancel"}, {applyButton, "&Apply"}});
    ConnectSlider(levelSlider, levelText, setting.level, setting.levelRangeMin, setting.levelRangeMax);
    ConnectSlider(contrastSlider, contrastText, setting.contrast, setting.contrastRangeMin, setting.contrastRangeMax);
    OnClick(applyButton, [this] { this->apply(setting); });
}

// A range that nobody has set begins at 0 and has the present value in its middle.
void DMConfigureHologicLUTDialog::ConnectSlider(int id, int text, double& value, DWORD lowest, DWORD highest) {
    constexpr int widthInLetters = 40;
    auto* const slider = Control<QSlider>(id);
    auto* const label = Control<QLabel>(text);
    slider->setOrientation(Qt::Horizontal);
    slider->setMinimumWidth(widthInLetters * fontMetrics().averageCharWidth());
    slider->setRange(ToSteps(lowest), lowest == 0 && highest == 0 ? ToSteps(2 * value) : ToSteps(highest));
    slider->setValue(ToSteps(value));
    label->setFixedWidth(label->fontMetrics().horizontalAdvance("00000.00"));
    label->setNum(value);
    connect(slider, &QSlider::valueChanged, this, platform::Guarded([label, &value](int steps) {
                value = steps / stepsOfOne;
                label->setNum(value);
            }));
}

void DMConfigureHologicLUTDialog::OnOK() {
    apply(setting);
    EndDialog(platform::IDOK);
}
