#include "ImageViewer/Frames/MovieRateSlider.h"

#include "ImageViewer/Commands/MovieRate.h"
#include "Platform/Commands/HandlerGuard.h"

#include <QLabel>
#include <QSignalBlocker>
#include <QSlider>
#include <QVBoxLayout>

#include <cmath>

namespace {

// Equal ways on the slider make a movie faster by equal factors.
constexpr int lastPosition = 100;

DWORD ToDelay(int position) {
    return static_cast<DWORD>(std::lround(
        MovieRate::longestDelay * std::pow(static_cast<double>(MovieRate::shortestDelay) / MovieRate::longestDelay,
                                           static_cast<double>(position) / lastPosition)));
}

int ToPosition(DWORD delay) {
    return static_cast<int>(
        std::lround(lastPosition * std::log(static_cast<double>(delay) / MovieRate::longestDelay) /
                    std::log(static_cast<double>(MovieRate::shortestDelay) / MovieRate::longestDelay)));
}

} // namespace

MovieRateSlider::MovieRateSlider(QWidget* parent)
    : QWidget(parent), slider(new QSlider(Qt::Horizontal, this)), text(new QLabel(this)) {
    constexpr int width = 140;
    slider->setRange(0, lastPosition);
    slider->setFixedWidth(width);
    slider->setFocusPolicy(Qt::NoFocus); // the keys stay with the images
    text->setAlignment(Qt::AlignCenter);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(4, 0, 4, 0);
    column->addWidget(slider);
    column->addWidget(text);
    connect(slider, &QSlider::valueChanged, this,
            platform::Guarded([](int position) { MovieRate::Get().ChooseDelay(ToDelay(position)); }));
    connect(&MovieRate::Get(), &MovieRate::Changed, this, platform::Guarded([this] { ShowRate(); }));
    ShowRate();
}

void MovieRateSlider::ShowRate() {
    const QSignalBlocker silence(slider);
    const DWORD delay = MovieRate::Get().GetDelay();
    slider->setValue(ToPosition(delay));
    text->setText(QString("%1 images per second").arg(1000. / delay, 0, 'g', 2));
}
