#pragma once

#include "Platform/Windows/View.h"
#include "StudyDataModel/Images/DMNavigatableFrameList.h"

#include <QTimer>

#include <memory>
#include <optional>
#include <vector>

class DMDisplaySet;
class DMFrame;
class DMLumedraDoc;
class QScrollBar;

// The loaded series as a row of small pictures. A click brings one of them into the active viewport, dragging it into
// any other.
class DMPictorialIndexView : public platform::View {
    Q_OBJECT

public:
    DMPictorialIndexView(const platform::CreateContext& context, QWidget* parent);

    bool Refresh(); // false when there is nothing to show

    bool TakesCommands() const override { return false; } // the viewport stays the active view

private:
    struct Cell {
        std::weak_ptr<DMDisplaySet> displaySet;
        std::size_t frameIndex = 0;
        bool isOfSeries = false; // and leads to its beginning, not to this frame
        bool isFailed = false;   // it cannot be drawn
        std::string missing;     // why nothing of the series is there
    };

    void OnUpdate(platform::View* sender, int hint, platform::Payload* payload) override;
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

    DMLumedraDoc& GetLumedraDocument() const;
    DMNavigatableFrameList SortFrames(const DMDisplaySet& set) const;
    bool HasCellOf(const DMDisplaySet& set) const;
    int GetCellSize() const;
    int GetCellAt(const QPoint& position) const; // -1: none
    QRect GetPlace(std::size_t cell) const;
    void UpdateScrollBar();
    void RenderNext();                                   // one picture, those that are seen first
    void Show(const Cell& cell, platform::View& sender); // in the active viewport of the sender's window

    std::vector<Cell> cells;
    std::optional<Cell> pressed;                 // while the button is down
    std::weak_ptr<DMDisplaySet> shownDisplaySet; // by the active viewport
    QScrollBar* scrollBar;
    QTimer renderTimer;
};
