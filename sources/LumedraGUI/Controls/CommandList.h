#pragma once

#include <QListWidget>

// A list of commands to choose from, with their pictures. Command 0 is a separator.
class CommandList : public QListWidget {
public:
    explicit CommandList(QWidget* parent);

    void AddCommand(unsigned command);
    unsigned GetSelectedCommand() const; // one must be selected
    QSize sizeHint() const override;
};
