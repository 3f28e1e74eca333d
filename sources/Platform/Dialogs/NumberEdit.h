#pragma once

#include <QLineEdit>

namespace platform {

// An edit for a few digits and nothing else.
class NumberEdit : public QLineEdit {
public:
    explicit NumberEdit(QWidget* parent = nullptr);

    QSize sizeHint() const override;
};

} // namespace platform
