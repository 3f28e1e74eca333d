#pragma once

#include <QWidget>

class QLabel;
class QSlider;

// How fast movies are, to the right the faster ones. The sliders of all windows move together.
class MovieRateSlider : public QWidget {
    Q_OBJECT

public:
    explicit MovieRateSlider(QWidget* parent);

private:
    void ShowRate();

    QSlider* const slider;
    QLabel* const text;
};
