#pragma once

#include "Platform/Windows/View.h"
#include "StudyDataModel/Images/DMNavigatableFrameList.h"

class QLabel;
class QPrinter;
class QTextBrowser;

// Shows the structured reports among the loaded images one at a time, the newest first.
class DMStructuredReportView : public platform::View {
    Q_OBJECT

public:
    DMStructuredReportView(const platform::CreateContext& context, QWidget* parent);
    ~DMStructuredReportView() override;

    void Print(QPrinter& printer) const; // the shown report, black on white

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnUpdate(platform::View* sender, int hint, platform::Payload* payload) override;

    void TakeReports();
    void ShowReport();
    void GoTo(bool (DMNavigatableFrameList::*step)());

    void OnFirst() { GoTo(&DMNavigatableFrameList::GoToFirst); }
    void OnPrevious() { GoTo(&DMNavigatableFrameList::GoToPrevious); }
    void OnNext() { GoTo(&DMNavigatableFrameList::GoToNext); }
    void OnLast() { GoTo(&DMNavigatableFrameList::GoToLast); }
    void OnUpdateBackwards(platform::CommandState& state);
    void OnUpdateForwards(platform::CommandState& state);
    void OnPrint();
    void OnUpdatePrint(platform::CommandState& state);

    DMNavigatableFrameList reports;
    bool hasNavigated = false; // the user has chosen the one that he reads
    const DMImage* shownReport = nullptr;
    QLabel* place; // among several reports, which may contradict each other
    QTextBrowser* page;
};
