#pragma once

#include "ReportListControl/CReportView.h"

#include <QPointer>

#include <string>

class DMFieldChooserDlg;
class DMLumedraDoc;
class QLabel;

// Base of the lists in the work list's window: below a caption that says what is listed, with a menu, and a field
// chooser from which the user drags columns into the list.
class DMListViewEx : public CReportView {
    Q_OBJECT

public:
    DMListViewEx(const platform::CreateContext& context, QWidget* parent);

    // The number by which the settings know the list: its place in the window.
    void SetAreaCode(int layoutMode, int row, int column, int nestedIndex);
    int GetAreaCode() const { return areaCode; }

    void SetPaneFrame(const std::string& title, unsigned iconNumber);
    std::string GetTitle() const;
    void ShowFieldChooser(bool show);

protected:
    void SetNotice(const std::string& text); // beside the title
    void HideCaption() { caption->hide(); }  // where the window around the list has one
    DMLumedraDoc& GetLumedraDocument() const;
    const platform::CommandMap& GetCommandMap() const override;
    void OnActivateView(bool activate, View* activated, View* deactivated) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void ShowCaptionActive(bool isActive);
    void OnShowFieldChooser();
    void OnUpdateShowFieldChooser(platform::CommandState& state);

    int areaCode = 0;
    QWidget* const caption;
    QLabel* const icon;
    QLabel* const titleText;
    QLabel* const notice;
    QPointer<DMFieldChooserDlg> fieldChooser; // made when it is first shown
};
