#pragma once

#include <QWidget>

namespace platform {

// The widget itself or the nearest one around it that is of this class; null when there is none.
template <class Type>
Type* FindAround(QWidget* widget) {
    for (; widget; widget = widget->parentWidget()) {
        if (auto* const found = qobject_cast<Type*>(widget))
            return found;
    }
    return nullptr;
}

} // namespace platform
