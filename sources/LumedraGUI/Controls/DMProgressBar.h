#pragma once

#include <QWidget>

#include <string>

class QLabel;
class QProgressBar;
class QStatusBar;

// Shows in a status bar how far an operation has come: "Loading( 3/10 )" and a bar. Between operations it tells where
// to find help.
class DMProgressBar : public QWidget {
public:
    // The bar takes this percentage of the width that the text leaves.
    DMProgressBar(QStatusBar& statusBar, int widthShare);

    void Show(const std::string& label, int position, int total);
    void End();

private:
    QStatusBar& statusBar;
    QLabel* text;
    QProgressBar* bar;
};
