#include "ReportListControl/CReportTipCtrl.h"

#include <QAbstractScrollArea>
#include <QWindow>

namespace {

constexpr int fadeTime = 520;   // milliseconds
constexpr int noFadeTime = 100; // after another tip: the eye already follows them
constexpr int textMargin = 6;

} // namespace

CReportTipCtrl::CReportTipCtrl(QWidget& owner)
    : QLabel(&owner, Qt::ToolTip | Qt::WindowTransparentForInput | Qt::BypassGraphicsProxyWidget),
      owner(owner),
      fading(this, "windowOpacity") {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setForegroundRole(QPalette::ToolTipText);
    setBackgroundRole(QPalette::ToolTipBase);
    setAutoFillBackground(true);
    setContentsMargins(textMargin, 0, textMargin, 0);
    fading.setDuration(fadeTime);
    fading.setStartValue(0.0);
    fading.setEndValue(1.0);
}

bool CReportTipCtrl::Show(const QRect& rect, const std::string& text, const QFont& font) {
    const QString newText = QString::fromStdString(text).simplified();
    if (rect == shownRect && newText == shownText)
        return isVisible();
    Hide();
    shownRect = rect;
    shownText = newText;
    if (rect.isEmpty() || QFontMetrics(font).horizontalAdvance(newText) <= rect.width())
        return false;

    setFont(font);
    setText(newText);
    const auto& area = static_cast<QAbstractScrollArea&>(owner);
    const QPoint corner = area.viewport()->mapToGlobal(rect.topLeft());
    setGeometry(QRect(corner - QPoint(textMargin, 0), QSize(sizeHint().width(), rect.height())));
    const bool follows = sinceHidden.isValid() && sinceHidden.elapsed() < noFadeTime;
    setWindowOpacity(follows ? 1 : 0);
    show();
    LetMouseThrough();
    if (!follows)
        fading.start();
    return true;
}

// On X11 Qt makes a window of this kind anew when it is first shown, and believes that the new one lets the mouse
// through as well. It doesn't: a click on a row would end in its tip.
void CReportTipCtrl::LetMouseThrough() {
    windowHandle()->setFlag(Qt::WindowTransparentForInput, false);
    windowHandle()->setFlag(Qt::WindowTransparentForInput, true);
}

void CReportTipCtrl::Hide() {
    if (!isVisible())
        return;
    fading.stop();
    hide();
    sinceHidden.start();
}
