#pragma once

#include <QElapsedTimer>
#include <QLabel>
#include <QPropertyAnimation>

// Shows the whole text of a cell over the cell that cuts it off. The mouse works through it, as if it were not there.
class CReportTipCtrl : public QLabel {
    Q_OBJECT

public:
    explicit CReportTipCtrl(QWidget& owner);

    // The rectangle is that of the text in the owner's viewport. False when the text fits into it.
    bool Show(const QRect& rect, const std::string& text, const QFont& font);
    void Hide();

private:
    void LetMouseThrough();

    QWidget& owner;
    QRect shownRect; // of the last text, so that the same tip does not come up again at once
    QString shownText;
    QElapsedTimer sinceHidden;
    QPropertyAnimation fading;
};
