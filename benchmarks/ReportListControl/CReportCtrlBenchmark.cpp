#include "Platform/Windows/Theme.h"
#include "ReportListControl/CReportCtrl.h"

#include <QApplication>
#include <QImage>
#include <QScrollBar>

#include <benchmark/benchmark.h>
#include <random>

// A work list of a full screen's size: 20 columns, of which 10 are seen. Nothing but sorting and filling may depend on
// the number of rows.

namespace {

constexpr int columnCount = 20;

class WorkList {
public:
    explicit WorkList(int rows) {
        list = std::make_unique<CReportCtrl>();
        for (int column = 0; column < columnCount; ++column) {
            list->DefineColumn(column, {.caption = "Column " + std::to_string(column), .width = 120});
            list->ActivateColumn(column, column);
        }
        list->resize(1200, 1000);
        list->show();
        Fill(rows);
        QApplication::processEvents();
    }

    void Fill(int rows) {
        std::minstd_rand random(1);
        for (int item = 0; item < rows; ++item) {
            list->InsertItemInfo({.item = item});
            for (int column = 0; column < columnCount; ++column)
                list->SetCellText(item, column, "Text " + std::to_string(random() % 1000000));
        }
    }

    std::unique_ptr<CReportCtrl> list;
};

void Paint(benchmark::State& state) {
    WorkList workList(static_cast<int>(state.range(0)));
    QImage screen(workList.list->size(), QImage::Format_ARGB32_Premultiplied);
    int row = 0;
    for (auto _ : state) {
        workList.list->verticalScrollBar()->setValue(row = (row + 37) % static_cast<int>(state.range(0)));
        workList.list->render(&screen);
    }
}

void Sort(benchmark::State& state) {
    WorkList workList(static_cast<int>(state.range(0)));
    int column = 0;
    for (auto _ : state)
        workList.list->SortByColumn(column = (column + 7) % columnCount, true);
}

void FillRows(benchmark::State& state) {
    WorkList workList(0);
    for (auto _ : state) {
        workList.Fill(static_cast<int>(state.range(0)));
        workList.list->DeleteAllRows();
    }
}

// As owners do it whenever something has changed: the rows keep their order.
void Refill(benchmark::State& state) {
    WorkList workList(static_cast<int>(state.range(0)));
    workList.list->SortByColumn(3, true);
    for (auto _ : state) {
        workList.list->DeleteAllRows();
        workList.Fill(static_cast<int>(state.range(0)));
        workList.list->Resort();
    }
}

void SelectAll(benchmark::State& state) {
    WorkList workList(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        workList.list->SelectAllRows();
        workList.list->SelectItem(0, false);
    }
}

} // namespace

BENCHMARK(Paint)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(Sort)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(FillRows)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(Refill)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(SelectAll)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    platform::ApplyTheme(application);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
