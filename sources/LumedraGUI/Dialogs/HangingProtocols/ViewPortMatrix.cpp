#include "LumedraGUI/Dialogs/HangingProtocols/ViewPortMatrix.h"

#include "StudyDataModel/Hanging/DMHangingProtocolMonitor.h"

#include <QKeyEvent>
#include <QPainter>

namespace {

QString GetPrefix(CriteriumOperator criteriumOperator) {
    switch (criteriumOperator) {
    case CriteriumOperator::NotEqual:
    case CriteriumOperator::ContainsNot:
        return "not ";
    case CriteriumOperator::GreaterThan:
        return "> ";
    case CriteriumOperator::LessThan:
        return "< ";
    case CriteriumOperator::GreaterOrEqual:
        return "≥ ";
    case CriteriumOperator::LessOrEqual:
        return "≤ ";
    default:
        return "";
    }
}

// "MostRecent, not PA"
QString ListValues(const DMCriteriumCollection& criteria) {
    QStringList values;
    for (const DMCriterium& criterium : criteria.GetCriteria())
        for (const std::string& value : criterium.GetValues())
            values += GetPrefix(criterium.mOperator) + QString::fromStdString(value);
    return values.isEmpty() ? "No images" : values.join(", ");
}

} // namespace

ViewPortMatrix::ViewPortMatrix(QWidget* parent) : QWidget(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void ViewPortMatrix::Show(const DMHangingProtocolMonitor& shown) {
    monitor = &shown;
    selected = std::min(selected, monitor->GetNumberOfViewPorts() - 1);
    update();
}

QRect ViewPortMatrix::GetCell(int row, int column) const {
    const int left = width() * column / monitor->mColumns, top = height() * row / monitor->mRows;
    const int right = width() * (column + 1) / monitor->mColumns, bottom = height() * (row + 1) / monitor->mRows;
    return {left, top, right - left, bottom - top};
}

void ViewPortMatrix::paintEvent(QPaintEvent*) {
    constexpr int margin = 6;
    QPainter painter(this);
    painter.fillRect(rect(), palette().base());
    QTextOption layout(Qt::AlignCenter);
    layout.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    for (std::size_t index = 0; monitor && index < monitor->GetNumberOfViewPorts(); ++index) {
        const int place = static_cast<int>(index);
        const QRect cell = GetCell(place / monitor->mColumns, place % monitor->mColumns).adjusted(1, 1, -1, -1);
        const bool isSelected = index == selected && isEnabled();
        if (isSelected)
            painter.fillRect(cell, palette().highlight());
        painter.setPen(palette().color(isSelected && hasFocus() ? QPalette::Link : QPalette::Mid));
        painter.drawRect(cell.adjusted(0, 0, -1, -1));
        painter.setPen(palette().color(isSelected ? QPalette::HighlightedText : QPalette::Text));
        const QString values = ListValues(monitor->GetViewPortAt(index).mDisplayCriteria);
        const QRectF room = cell.adjusted(margin, margin, -margin, -margin);
        if (room.contains(painter.boundingRect(room, values, layout)))
            painter.drawText(room, values, layout);
    }
}

void ViewPortMatrix::Select(int row, int column) {
    if (row < 0 || row >= monitor->mRows || column < 0 || column >= monitor->mColumns)
        return;
    selected = static_cast<std::size_t>(row * monitor->mColumns + column);
    update();
    onSelected();
}

void ViewPortMatrix::mousePressEvent(QMouseEvent* event) {
    for (int row = 0; row < monitor->mRows; ++row)
        for (int column = 0; column < monitor->mColumns; ++column)
            if (GetCell(row, column).contains(event->pos()))
                Select(row, column);
}

void ViewPortMatrix::mouseDoubleClickEvent(QMouseEvent*) {
    onOpen();
}

void ViewPortMatrix::keyPressEvent(QKeyEvent* event) {
    const int row = static_cast<int>(selected) / monitor->mColumns,
              column = static_cast<int>(selected) % monitor->mColumns;
    switch (event->key()) {
    case Qt::Key_Up:
        return Select(row - 1, column);
    case Qt::Key_Down:
        return Select(row + 1, column);
    case Qt::Key_Left:
        return Select(row, column - 1);
    case Qt::Key_Right:
        return Select(row, column + 1);
    case Qt::Key_Space:
        return onOpen();
    default:
        QWidget::keyPressEvent(event);
    }
}
