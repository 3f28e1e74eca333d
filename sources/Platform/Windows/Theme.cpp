#include "Platform/Windows/Theme.h"

#include <QApplication>
#include <QFile>
#include <QPainter>
#include <QPalette>
#include <QProxyStyle>
#include <QStyleOption>

namespace platform {

namespace {

// The room is dark and the images are the brightest thing in it. Greys carry the windows, one accent colour marks what
// has the focus, is on or can be followed.
QPalette MakePalette() {
    const QColor window(0x22, 0x26, 0x2a), field(0x14, 0x17, 0x1a), text(0xdc, 0xe0, 0xe4), faint(0x7c, 0x84, 0x8c);
    const QColor accent(0xff, 0xb7, 0x4d), selection(0x2f, 0x4f, 0x6c);

    QPalette palette(window); // derives the shades of frames and edges
    palette.setColor(QPalette::WindowText, text);
    palette.setColor(QPalette::Base, field);
    palette.setColor(QPalette::AlternateBase, QColor(0x1b, 0x1f, 0x23));
    palette.setColor(QPalette::Text, text);
    palette.setColor(QPalette::PlaceholderText, faint);
    palette.setColor(QPalette::Mid, QColor(0x66, 0x70, 0x7a));
    palette.setColor(QPalette::Dark, QColor(0x3a, 0x41, 0x48));
    palette.setColor(QPalette::Midlight, QColor(0x3e, 0x45, 0x4c));
    palette.setColor(QPalette::Button, QColor(0x30, 0x35, 0x3b));
    palette.setColor(QPalette::ButtonText, text);
    palette.setColor(QPalette::BrightText, accent);
    palette.setColor(QPalette::Highlight, selection);
    palette.setColor(QPalette::HighlightedText, Qt::white);
    palette.setColor(QPalette::Link, accent);
    palette.setColor(QPalette::LinkVisited, accent);
    palette.setColor(QPalette::ToolTipBase, QColor(0x3a, 0x40, 0x47));
    palette.setColor(QPalette::ToolTipText, text);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::HighlightedText})
        palette.setColor(QPalette::Disabled, role, faint);
    palette.setColor(QPalette::Disabled, QPalette::Highlight, QColor(0x33, 0x39, 0x3f));
    return palette;
}

class Style : public QProxyStyle {
public:
    Style() : QProxyStyle("Fusion") {}

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        if (element != PE_FrameFocusRect) {
            QProxyStyle::drawPrimitive(element, option, painter, widget);
        } else if (option->state & State_KeyboardFocusChange) {
            painter->setPen(option->palette.color(QPalette::Link));
            painter->setBrush(Qt::NoBrush);
            painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
        }
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        constexpr int arrowWidth = 20; // of the button that leads to what does not fit into a tool bar
        return metric == PM_ToolBarExtensionExtent ? arrowWidth : QProxyStyle::pixelMetric(metric, option, widget);
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override {
        const bool isOrnament = hint == SH_DialogButtonBox_ButtonsHaveIcons || hint == SH_EtchDisabledText;
        return isOrnament ? 0 : QProxyStyle::styleHint(hint, option, widget, result);
    }

    QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override {
        switch (icon) {
        case SP_MessageBoxInformation:
            return QIcon(":/pictures/message-information.svg");
        case SP_MessageBoxQuestion:
            return QIcon(":/pictures/message-question.svg");
        case SP_MessageBoxWarning:
            return QIcon(":/pictures/message-warning.svg");
        case SP_MessageBoxCritical:
            return QIcon(":/pictures/message-error.svg");
        case SP_ToolBarHorizontalExtensionButton: // also of menu bars
            return QIcon(":/pictures/control-more.svg");
        case SP_ToolBarVerticalExtensionButton:
            return QIcon(":/pictures/control-more-below.svg");
        default:
            return QProxyStyle::standardIcon(icon, option, widget);
        }
    }
};

} // namespace

void ApplyTheme(QApplication& application) {
    QApplication::setStyle(new Style);
    QApplication::setPalette(MakePalette());
    QFile sheet(":/theme.qss");
    sheet.open(QIODevice::ReadOnly);
    application.setStyleSheet(QString::fromUtf8(sheet.readAll()));
}

} // namespace platform
