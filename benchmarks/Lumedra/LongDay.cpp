#include "LongDay.h"

#include "Holdings.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "RunProgram.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"
#include "User.h"
#include "samples/PracticeSet.h"

#include <QTest>

#include <ctime>
#include <iostream>

using namespace std::chrono_literals;

namespace {

constexpr int studiesOfADay = 300;

std::filesystem::path SaveStudies() {
    std::vector<samples::Images> examinations;
    for (samples::PracticeStudy study :
         samples::PracticeSet({std::chrono::year(2024), std::chrono::March, std::chrono::day(11)})) {
        study.examination.matrix = 256;
        study.examination.images = 20;
        examinations.push_back(study.make(study.examination));
    }
    return samples::Save(examinations, test::SandboxFolder() / "day");
}

class Reader {
public:
    explicit Reader(DMLumedraApp& app) : app(app), document(app.GetDocument()) {}

    // The next one in the list, and behind the last the first one again
    void GoOn() {
        const auto patients = document.GetWorkList().GetSortedPatients();
        DMDicomTreeElement& patient = *patients.at(patientsRead++ % patients.size());
        document.GetQueries().ExpandTreeElements({&patient}, document.GetWorkList().GetSelectedChildren());
        WaitFor("the patient", [&] {
            return document.GetQueries().IsIdle() && patient.IsSelected() && document.GetWorkList().HasSelectedImages();
        });
        app.GetViewerManager().GetMainWorklistViewer()->GetActions().Execute(command::ViewImages);
        WaitFor("images", [&] { return document.AreImagesShown() && document.GetOperations().GetRunning().empty(); });
    }

    void CloseStudy() {
        app.OnCmdMsg(command::CloseImages);
        AskForWorkList(document);
        DeleteWhatIsLeft();
    }

    void Read() {
        const std::vector<DMFrameView*> views = FindVisibleViews();
        if (views.empty())
            throw std::runtime_error("Nothing is seen.");
        for (DMFrameView* const view : views) {
            platform::FrameWindow& window = *view->GetParentFrame();
            window.SetActiveView(view);
            const QPoint middle = view->rect().center();
            Drag(*view, middle, middle + QPoint(30, 40)); // another window
            for (const auto command : {command::NextImage, command::ZoomIn, command::RotateRight, command::ResetView,
                                       command::MeasureLength})
                window.GetActions().Execute(command);
            Drag(*view, middle, middle + QPoint(30, 0));
            window.GetActions().Execute(command::ClearMeasurements);
        }
        WaitFor("the archive to store", [&] { return document.GetOperations().GetAttributeWriter().IsIdle(); });
    }

private:
    static void Drag(QWidget& view, const QPoint& from, const QPoint& to) {
        QTest::mousePress(&view, Qt::LeftButton, {}, from);
        QTest::mouseMove(&view, to);
        QTest::mouseRelease(&view, Qt::LeftButton, {}, to);
        QCoreApplication::processEvents();
    }
    static void WaitFor(const std::string& what, const std::function<bool()>& condition) {
        if (!test::ProcessEventsUntil(condition, 60s))
            throw std::runtime_error("There is no end of waiting for " + what + ".");
        DeleteWhatIsLeft();
    }
    // Which only the outermost loop does
    static void DeleteWhatIsLeft() { QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); }

    DMLumedraApp& app;
    DMLumedraDoc& document;
    std::size_t patientsRead = 0;
};

// The share of one processor
double MeasureIdleLoad() {
    const auto wait = [](std::chrono::milliseconds time) {
        QEventLoop loop;
        QTimer::singleShot(time, &loop, &QEventLoop::quit);
        loop.exec();
    };
    wait(2s); // what is still to be done
    const std::clock_t before = std::clock();
    wait(10s);
    return static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC / 10;
}

} // namespace

bool ReadAllDay(platform::Application& application) {
    const test::PracticeArchive archive({.objects = {SaveStudies()}, .orders = {"peer XQZAE 127.0.0.1:3000"}});
    std::optional<User> user(std::in_place);
    std::vector<Holdings> rounds;
    double load = 0;
    const int exitCode = RunProgram(application, {archive.AeTitle(), archive.Port()}, [&](DMLumedraApp& app) {
        platform::SetExceptionReporter({}); // nothing may fail: it ends the program
        Reader reader(app);
        AskForWorkList(app.GetDocument());
        std::cout << "studies      MB  threads  files  widgets\n" << std::fixed << std::setprecision(0);
        for (int study = 1; study <= studiesOfADay; ++study) {
            reader.GoOn();
            reader.Read();
            if (study % 30 > 0)
                continue;
            reader.CloseStudy();
            rounds.push_back(GetHoldings());
            std::cout << std::setw(7) << study << rounds.back() << std::endl;
        }
        user.reset(); // who looks for dialogs all the time
        load = MeasureIdleLoad();
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    if (exitCode != 0)
        return false;
    std::cout << std::setprecision(2) << "At rest it uses " << 100 * load << " % of a processor.\n";
    return load < 0.01 && AreLevel(rounds.at(2), rounds.back());
}
