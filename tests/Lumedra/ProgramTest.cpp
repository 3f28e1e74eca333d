#include "Lumedra/ProgramTest.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "Support/Waiting.h"
#include "WorklistViewer/Lists/DMDicomAttributesListView.h"

#include <QDockWidget>
#include <QListWidget>
#include <QPushButton>
#include <QTest>
#include <QTimer>

ProgramTest::~ProgramTest() {
    platform::SetExceptionReporter(reporter);
}

int ProgramTest::Run(const std::function<void(DMLumedraApp&, DMLumedraFrameWnd&)>& steps) {
    DMLumedraApp app(*static_cast<platform::Application*>(qApp));
    reporterOfProgram = platform::SetExceptionReporter(reporter);
    if (!app.InitInstance())
        return -1;
    QTimer::singleShot(0, qApp, [&] { steps(app, *app.GetViewerManager().GetMainWorklistViewer()); });
    return app.Run();
}

void UseArchive(DMLumedraApp& app, const test::PracticeArchive& archive) {
    DMArchiveLocation& location = *app.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
    location.SetHostAddress("127.0.0.1");
    location.SetAETitle(archive.AeTitle());
    location.SetPort(archive.Port());
}

test::ScriptedDialogs::Step Press(int button) {
    return [button](platform::Dialog& dialog) { dialog.Control<QPushButton>(button)->click(); };
}

static void Click(QAbstractScrollArea& list, const QPoint& point, Qt::KeyboardModifiers keys = {}) {
    QTest::mouseClick(list.viewport(), Qt::LeftButton, keys, point);
}

void ClickProfile(const DMLumedraFrameWnd& window, int index) {
    auto* const profiles = window.findChild<QDockWidget*>("59397")->findChild<QListWidget*>();
    Click(*profiles, profiles->visualItemRect(profiles->item(index)).center());
}

// The list is made anew for each selection.
void ClickHangingProtocol(const DMLumedraFrameWnd& window, const QString& name) {
    QListWidget* protocols = nullptr;
    QList<QListWidgetItem*> found;
    EXPECT_TRUE(test::ProcessEventsUntil([&] {
        protocols = window.findChild<QDockWidget*>("59398")->findChild<QListWidget*>();
        found = protocols ? protocols->findItems(name, Qt::MatchStartsWith) : found;
        return !found.isEmpty();
    })) << name.toStdString();
    if (!found.isEmpty())
        Click(*protocols, protocols->visualItemRect(found.front()).center());
}

void ClickRow(CReportCtrl& list, int row, Qt::KeyboardModifiers keys) {
    QPoint point(20, 0);
    while (point.y() < list.height() && list.HitTest(point).row != row)
        ++point.ry();
    Click(list, point + QPoint(0, 4), keys);
}

void ClickRow(CReportCtrl& list, const std::string& text) {
    const auto rows = GetFirstColumn(list);
    ClickRow(list, static_cast<int>(std::ranges::find(rows, text) - rows.begin()));
}

CReportCtrl& GetList(const DMLumedraFrameWnd& window, int level) {
    const auto views = window.centralWidget()->findChildren<DMDicomAttributesListView*>();
    return (*std::ranges::find(views, level, &DMDicomAttributesListView::GetLevel))->GetReportCtrl();
}

std::vector<std::string> GetFirstColumn(const CReportCtrl& list) {
    std::vector<std::string> texts;
    for (int row = 0; row < list.GetRowCount(); ++row)
        texts.push_back(list.GetCellText(list.GetItemAtRow(row), list.GetColumnAtPosition(0)).value_or(""));
    return texts;
}
