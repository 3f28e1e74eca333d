#pragma once

#include <QLabel>

namespace platform {

// Tells beside a field what is wrong with its value. It goes with the next key or click.
class FieldNote : public QLabel {
    Q_OBJECT

public:
    FieldNote(const QWidget& field, const std::string& text);

private:
    void PlaceBeside(const QWidget& field);
    bool eventFilter(QObject* object, QEvent* event) override;
};

} // namespace platform
