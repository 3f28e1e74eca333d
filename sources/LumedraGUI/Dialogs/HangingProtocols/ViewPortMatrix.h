#pragma once

#include <QWidget>

#include <functional>

class DMHangingProtocolMonitor;

// A control that shows which viewports a monitor has, and which images they are for. One of them is selected, by a
// click or the arrow keys.
class ViewPortMatrix : public QWidget {
public:
    explicit ViewPortMatrix(QWidget* parent);

    // The monitor has to stay as long as it is shown. Called again, it shows what has changed.
    void Show(const DMHangingProtocolMonitor& shown);
    std::size_t GetSelected() const { return selected; } // as the monitor counts its viewports

    std::function<void()> onSelected;
    std::function<void()> onOpen; // a double click, or the blank

private:
    QSize sizeHint() const override { return {480, 320}; }
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

    void Select(int row, int column); // if there is such a viewport
    QRect GetCell(int row, int column) const;

    const DMHangingProtocolMonitor* monitor = nullptr;
    std::size_t selected = 0;
};
