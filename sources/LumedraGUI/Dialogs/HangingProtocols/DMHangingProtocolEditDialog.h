#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"

#include <string>
#include <vector>

class DMLumedraDoc;
class QLabel;
class QListWidget;
class ViewPortMatrix;

// Edits a hanging protocol: for which studies it is meant, and what it shows on each monitor.
class DMHangingProtocolEditDialog : public platform::Dialog {
public:
    // The other protocols must have other names. The document has the monitors, and what viewports can be given.
    DMHangingProtocolEditDialog(DMLumedraDoc& document, const DMHangingProtocol& edited,
                                std::vector<std::string> otherNames, QWidget* parent);

    const DMHangingProtocol& GetHangingProtocol() const { return protocol; } // after OK as the user wants it

private:
    QLayout* NewStudyGroup();
    QWidget* NewMonitorList();
    QWidget* NewMonitorGroup(); // about the selected one
    QLayout* NewReportRow();

    void OnOK() override;

    DMHangingProtocolMonitor& GetSelectedMonitor();
    DMHangingProtocolMonitorViewPort& GetSelectedViewPort();
    void ShowSelectedMonitor();
    void OnMonitorChecked(int row);
    bool MakeRoomForMonitor(int row); // false: the user knows why there is none

    void ShowMatchingCriteria();
    void ShowDisplayCriteria(); // of the selected viewport
    void DefineMatchingCriteria();
    void DefineMatrix();
    void DefineDisplayCriteria();
    void ConfigureViewPort();

    DMLumedraDoc& document;
    DMHangingProtocol protocol;
    const std::vector<std::string> otherNames;
    std::string name;
    bool showsReports;
    QLabel* matching;
    QListWidget* monitors;
    ViewPortMatrix* matrix;
    QLabel* displayed;
};
