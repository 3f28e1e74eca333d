#pragma once

#include "Lumedra/DMLumedraApp.h"
#include "Platform/Commands/HandlerGuard.h"
#include "ReportListControl/CReportCtrl.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedDialogs.h"

#include <gtest/gtest.h>

// The whole program with its windows.
class ProgramTest : public testing::Test {
protected:
    ~ProgramTest() override;

    // Starts the program and lets the user act in its main window, which the steps have to close in the end.
    int Run(const std::function<void(DMLumedraApp&, DMLumedraFrameWnd&)>& steps);

    platform::ExceptionReporter reporterOfProgram;
    const platform::ExceptionReporter reporter = [](const std::exception& exception) {
        ADD_FAILURE() << "An exception left an event handler: " << exception.what();
        return std::string();
    };
};

void UseArchive(DMLumedraApp& app, const test::PracticeArchive& archive);

// What the user does
test::ScriptedDialogs::Step Press(int button);
void ClickProfile(const DMLumedraFrameWnd& window, int index);
void ClickHangingProtocol(const DMLumedraFrameWnd& window, const QString& name);
// The row must be seen. A text stands for the row that begins with it.
void ClickRow(CReportCtrl& list, int row, Qt::KeyboardModifiers keys = {});
void ClickRow(CReportCtrl& list, const std::string& text);

// What he sees
CReportCtrl& GetList(const DMLumedraFrameWnd& window, int level = level::Patient);
std::vector<std::string> GetFirstColumn(const CReportCtrl& list);
