#pragma once

#include "Platform/Windows/FrameWindow.h"

class DMLumedraDoc;

// Shows the structured reports of the opened studies, in front of the program's other windows. The viewer manager opens
// and closes it.
class DMStructuredReportWindow : public platform::FrameWindow {
    Q_OBJECT

public:
    explicit DMStructuredReportWindow(DMLumedraDoc& document);

private:
    const platform::CommandMap& GetCommandMap() const override;
    bool PreTranslateKey(QKeyEvent& event) override;
    void closeEvent(QCloseEvent* event) override;
    void OnClose() { close(); }
};
