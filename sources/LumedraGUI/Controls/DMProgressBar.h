#pragma once

#include <QWidget>

#include <string>

class QLabel;
class QProgressBar;
class QStatusBar;

// Shows in a status bar how far a series of operations has come: "Loading( 3/10 )" and a bar. All windows show the same
// progress, so the steps are counted once for the whole program.
class DMProgressBar : public QWidget {
public:
    // The bar takes this percentage of the width that the text leaves.
    DMProgressBar(QStatusBar& statusBar, int widthShare);

    static void Begin(const std::string& label, int total);
    static bool Step();         // true at the last step
    static bool IsIdle();       // no progress runs
    static bool IsAtLastStep(); // the next one is the last

    void Restart();          // shows what has begun, from its start
    void Show(int position); // of total
    void UpdateLayout();     // after a step
    void End();              // the status bar shows its usual text again

private:
    QLabel* text;
    QProgressBar* bar;
};
