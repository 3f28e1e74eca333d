#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/EmptySettings.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraGUI/Controls/DMThinFrameDrosteSplitWnd.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/WorkListCommandIds.h"
#include "ReportListControl/CReportHeaderCtrl.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/Desktop.h"
#include "WorklistViewer/DMWorklistViewerFrameWnd.h"
#include "WorklistViewer/Lists/DMDicomAttributesListView.h"

#include <QScrollBar>
#include <QTest>

#include <benchmark/benchmark.h>

// What the user waits for in a work list of 10,000 studies: nothing may take longer than a frame of the screen but
// sorting and a new answer of the archive, which he does not notice below 100 ms.

namespace {

constexpr int studies = 10000;

std::unique_ptr<DMDicomTreeElement> MakePatient(int number) {
    const std::string text = std::to_string(number * 7919 % studies); // in no order
    auto patient = std::make_unique<DMDicomTreeElement>(level::Patient);
    for (const auto& [tag, value] : {std::pair(tag::PatientID, "ID-" + text),
                                     {tag::PatientName, "Name" + text + "^Given"},
                                     {tag::PatientSex, "F"},
                                     {tag::PatientBirthDate, "19610417"}})
        patient->SetAttributeValue(tag, value);
    auto study = std::make_unique<DMDicomTreeElement>(level::Study);
    for (const auto& [tag, value] : {std::pair(tag::StudyInstanceUID, "1.2.3." + text),
                                     {tag::StudyDate, "20240311"},
                                     {tag::StudyTime, "101112"},
                                     {tag::AccessionNumber, "A" + text},
                                     {tag::StudyDescription, "CT of the thorax"},
                                     {tag::ModalitiesInStudy, "CT"},
                                     {tag::ReferringPhysicianName, "Referrer^Rita"},
                                     {tag::InstitutionName, "Hospital"}})
        study->SetAttributeValue(tag, value);
    patient->AddChild(std::move(study));
    return patient;
}

// The window with all its lists, after the answer has come.
class Window {
public:
    explicit Window(unsigned layout) {
        document.OnNewDocument();
        frame->LoadFrame(document);
        frame->resize(1600, 1100);
        frame->show();
        frame->GetActions().Execute(layout);
        frame->InitialUpdate(true);
        DMDicomTreeElement::Children patients;
        for (int number = 0; number < studies; ++number) {
            patients.push_back(MakePatient(number));
            document.GetWorkList().AddQueriedStudyUid(
                *patients.back()->GetChildren().front()->GetAttributeValue(tag::StudyInstanceUID));
        }
        document.GetWorkList().SetChildren(std::move(patients));
        Fill();
        QApplication::processEvents();
    }
    ~Window() { delete frame; }

    void Fill() { document.GetQueries().ShowLoadedElements(level::WorkList); }
    CReportCtrl& GetFirstList() {
        return frame->centralWidget()->findChild<DMDicomAttributesListView*>()->GetReportCtrl();
    }

private:
    EmptySettings settings;
    DMLumedraDoc document;
    DMWorklistViewerFrameWnd* frame = new DMWorklistViewerFrameWnd;
};

void AnswerComes(benchmark::State& state) {
    Window window(static_cast<unsigned>(state.range(0)));
    for (auto _ : state)
        window.Fill();
}

void Scroll(benchmark::State& state) {
    Window window(static_cast<unsigned>(state.range(0)));
    CReportCtrl& list = window.GetFirstList();
    int row = 0;
    for (auto _ : state) {
        list.verticalScrollBar()->setValue(row = (row + 37) % studies);
        list.viewport()->repaint();
    }
}

void ClickHeading(benchmark::State& state) {
    Window window(static_cast<unsigned>(state.range(0)));
    CReportCtrl& list = window.GetFirstList();
    int position = 0;
    for (auto _ : state) {
        position = (position + 1) % 4;
        QTest::mouseClick(&list.GetHeaderCtrl(), Qt::LeftButton, {}, {list.GetColumns().GetLeft(position) + 20, 10});
        list.viewport()->repaint();
    }
}

void ForBothLists(benchmark::internal::Benchmark* benchmark) {
    benchmark->ArgName("layout")->Arg(command::PatientStudySeriesLayout)->Arg(command::StudyHistoryLayout);
    benchmark->Unit(benchmark::kMillisecond);
}

} // namespace

BENCHMARK(AnswerComes)->Apply(ForBothLists);
BENCHMARK(Scroll)->Apply(ForBothLists);
BENCHMARK(ClickHeading)->Apply(ForBothLists);

int main(int argc, char** argv) {
    test::UseTestDesktop();
    QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
