#pragma once

#include <QCheckBox>

// A check box with a value of any length, of which it shows as much as fits; the tool tip has all of it.
class ValueBox : public QCheckBox {
public:
    using QCheckBox::QCheckBox;

    void SetValue(const std::string& value);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {sizeHint().width() / 2, sizeHint().height()}; }

private:
    void paintEvent(QPaintEvent* event) override;
};
