#include "Platform/Dialogs/ChildForm.h"

#include <QGridLayout>

namespace platform {

ChildForm::ChildForm(QWidget& place) : QWidget(&place), Form(static_cast<QWidget&>(*this)) {
    hide();
    // The place is as large as the largest of its forms, so that the dialog keeps its size when they change.
    place.setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    QSizePolicy policy = sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    setSizePolicy(policy);
    auto* grid = qobject_cast<QGridLayout*>(place.layout());
    if (!grid)
        grid = new QGridLayout(&place);
    grid->addWidget(this, 0, 0);
}

void ChildForm::SetContent(const FormItem& content) {
    QLayout* const column = Column({content});
    column->setContentsMargins(0, 0, 0, 0);
    SetLayout(column);
    for (QWidget* widget = this; widget && !widget->isWindow(); widget = widget->parentWidget())
        widget->updateGeometry();
}

} // namespace platform
