#pragma once

#include <QToolBar>

#include <optional>
#include <string>

class QLabel;
class QLineEdit;

// A tool bar with a label and an edit box, from which the user starts a query: Enter, and also Esc, run the query's
// command in the frame window around the bar, which then asks for the text.
class DMQueryToolbar : public QToolBar {
public:
    explicit DMQueryToolbar(QWidget* parent = nullptr);

    void CreateEditBox(unsigned command, const std::string& label);
    void NameArchive(const std::string& name); // that is asked; none: nobody wonders which it is

    bool HasFocus() const;
    std::string GetQueryText() const; // empty when the user has left the box with Esc

    void ComeForTyping(const QPoint& centre); // on the screen, wherever the bar is; GoBack then puts it there again
    void GoBack();                            // when he has typed

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void RunQuery(bool cancel);
    void MakeWindow(Qt::WindowFlags kind);

    QLabel* archive = nullptr;
    QLineEdit* edit = nullptr;
    unsigned queryCommand = 0;
    bool cancelled = false;

    struct Place {
        bool isHidden, isFloating;
    };
    std::optional<Place> former; // while it is there for typing
};
