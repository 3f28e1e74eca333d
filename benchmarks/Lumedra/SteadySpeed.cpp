#include "SteadySpeed.h"

#include "Holdings.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Settings/FileRegistryStore.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "RunProgram.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"
#include "User.h"
#include "samples/SampleStudies.h"

#include <QTest>
#include <QWheelEvent>
#include <dcmtk/dcmdata/dctk.h>

#include <iostream>
#include <malloc.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr double megabyte = 1024. * 1024;

void Wait(std::chrono::milliseconds time) {
    test::ProcessEventsUntil([end = Clock::now() + time] { return Clock::now() > end; });
}

double GetProcessorSeconds() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto inSeconds = [](const timeval& time) {
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
    };
    return inSeconds(usage.ru_utime) + inSeconds(usage.ru_stime);
}

// Shows a line and answers whether the value is small enough.
bool Tell(const std::string& what, double value, double limit, const char* unit) {
    const bool isWell = value <= limit;
    std::cout << std::left << std::setw(52) << what << std::right << std::fixed << std::setprecision(1) << std::setw(9)
              << value << " of " << limit << ' ' << unit << (isWell ? "" : "   too much") << std::endl;
    return isWell;
}

// The work is done when the newest study is selected, and a grid of as many rows and columns for it.
void ReadStudy(platform::Application& application, const test::PracticeArchive& archive, int rowsAndColumns,
               const std::function<void(DMLumedraApp& app, const User& user)>& work) {
    User user;
    RunProgram(application, {archive.AeTitle(), archive.Port()}, [&](DMLumedraApp& app) {
        auto& document = app.GetDocument();
        AskForWorkList(document);
        const DMHangingProtocol grid({{true, rowsAndColumns, rowsAndColumns, true}}, "Grid");
        document.GetHangingProtocolManager().AddHangingProtocol(grid);
        document.GetHangingProtocolManager().SelectHangingProtocol(grid.GetName());
        work(app, user);
        user.isPatient = false;
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

void WaitForImages(DMLumedraApp& app) {
    auto& document = app.GetDocument();
    const auto isDone = [&] { return document.AreImagesShown() && document.GetOperations().GetRunning().empty(); };
    if (!test::ProcessEventsUntil(isDone, 5min))
        throw std::runtime_error("There is no end of loading.");
}

void LoadImages(DMLumedraApp& app) {
    app.OnCmdMsg(command::ViewImages);
    WaitForImages(app);
}

void TurnWheel(QWidget& view, int notches) {
    const QPointF middle = QRectF(view.rect()).center();
    QWheelEvent event(middle, view.mapToGlobal(middle), {}, {0, -120 * notches}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&view, &event);
}

std::filesystem::path SaveSlices(int count, int matrix) {
    return samples::Save({samples::CtThorax({.matrix = matrix, .images = count})},
                         test::SandboxFolder() / ("ct" + std::to_string(count)));
}

// Settings that somebody else is writing

class LongestStep {
public:
    void Take(const std::function<void()>& step) {
        const auto begin = Clock::now();
        step();
        QApplication::processEvents();
        longest = std::max<Milliseconds>(longest, Clock::now() - begin);
    }
    double Get() const { return longest.count(); }

private:
    Milliseconds longest{};
};

void Mark(const char* text) {
    [[maybe_unused]] const int result = access(text, F_OK); // for those who trace it
}

double MoveMouse(DMFrameView& view) {
    LongestStep moves;
    const QPoint middle = view.rect().center();
    moves.Take([&] { QTest::mouseMove(&view, middle); });
    Wait(1s); // what follows from the images
    Mark("mouse moves begin");
    for (int step = 1; step <= 100; ++step)
        moves.Take([&] { QTest::mouseMove(&view, middle + QPoint(step, step)); });
    Mark("mouse moves end");
    return moves.Get();
}

double DragWindow(DMFrameView& view) {
    LongestStep drags;
    const QPoint middle = view.rect().center();
    drags.Take([&] { QTest::mousePress(&view, Qt::LeftButton, {}, middle); });
    for (int step = 1; step <= 50; ++step)
        drags.Take([&] { QTest::mouseMove(&view, middle + QPoint(step, step)); });
    drags.Take([&] { QTest::mouseRelease(&view, Qt::LeftButton, {}, middle); });
    return drags.Get();
}

double Scroll(DMFrameView& view) {
    LongestStep steps;
    for (int step = 0; step < 30; ++step)
        steps.Take([&] { TurnWheel(view, 1); });
    return steps.Get();
}

bool MeasureLockedSettings(platform::Application& application) {
    const test::PracticeArchive archive({.objects = {SaveSlices(60, 512)}});
    bool isWell = true;
    ReadStudy(application, archive, 2, [&](DMLumedraApp& app, const User&) {
        LoadImages(app);
        auto& settings = platform::RegistryStore::Of(platform::RegistryRoot::LocalMachine);
        settings.CreateKey("Software"); // there is a file to lock
        platform::FileRegistryStore other(settings.GetFile(), platform::RegistryDatabase::Readers::Everybody);
        const platform::RegistryTransaction writing(other);
        DMFrameView& view = *FindVisibleViews().front();
        constexpr double longest = 20;
        isWell &= Tell("settings locked: longest mouse move", MoveMouse(view), longest, "ms");
        isWell &= Tell("settings locked: longest step of a window drag", DragWindow(view), longest, "ms");
        isWell &= Tell("settings locked: longest wheel step", Scroll(view), longest, "ms");
    });
    return isWell;
}

// Viewports that stay empty

bool MeasureEmptyViewports(platform::Application& application) {
    const test::PracticeArchive archive({.objects = {SaveSlices(5000, 64)}});
    const auto load = [&](int rowsAndColumns) {
        double seconds = 0, processorSeconds = 0;
        ReadStudy(application, archive, rowsAndColumns, [&](DMLumedraApp& app, const User&) {
            const auto begin = Clock::now();
            const double before = GetProcessorSeconds();
            LoadImages(app);
            seconds = Milliseconds(Clock::now() - begin).count() / 1000;
            processorSeconds = GetProcessorSeconds() - before;
        });
        std::cout << "5,000 slices in " << rowsAndColumns << " x " << rowsAndColumns << ": " << std::fixed
                  << std::setprecision(1) << seconds << " s, " << processorSeconds << " s of processor time\n";
        return seconds;
    };
    const double one = load(1);
    return Tell("5,000 slices in 4 x 4 viewports", load(4) / one, 1.3, "times the time that they take in one");
}

// Images that are larger than half the memory

// One movie with so many megabytes of pixels
std::filesystem::path SaveMovie(int megabytes) {
    constexpr int matrix = 1024, made = 10; // which come again and again
    const auto dataset = samples::Angiography({.matrix = matrix, .images = made}).front()();
    const Uint8* frames = nullptr;
    unsigned long length = 0;
    dataset->findAndGetUint8Array(DCM_PixelData, frames, &length);
    std::vector<Uint8> pixels;
    pixels.reserve(static_cast<std::size_t>(megabytes) * matrix * matrix);
    for (int count = 0; count < megabytes / made; ++count)
        pixels.insert(pixels.end(), frames, frames + length);
    dataset->putAndInsertUint8Array(DCM_PixelData, pixels.data(), pixels.size());
    dataset->putAndInsertString(DCM_NumberOfFrames, std::to_string(megabytes).c_str());
    const auto folder = test::SandboxFolder() / "movie";
    std::filesystem::create_directory(folder);
    samples::Save(*dataset, folder / "1");
    return folder;
}

double GetPeakMegabytes() {
    std::ifstream status("/proc/self/status"); // lines such as "VmHWM:   16384 kB"
    for (std::string name; status >> name;)
        if (double kilobytes = 0; name == "VmHWM:" && status >> kilobytes)
            return kilobytes / 1024;
    return 0;
}

// Keeps the process from getting more than so many megabytes, as long as it lives.
class MemoryLimit {
public:
    explicit MemoryLimit(int megabytes) {
        getrlimit(RLIMIT_AS, &former);
        std::uint64_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages;
        const auto limit = pages * 4096 + static_cast<std::uint64_t>(megabytes) * 1024 * 1024;
        const rlimit lower{limit, former.rlim_max};
        setrlimit(RLIMIT_AS, &lower);
    }
    ~MemoryLimit() { setrlimit(RLIMIT_AS, &former); }

private:
    rlimit former{};
};

bool MeasureLargeImages(platform::Application& application) {
    const test::PracticeArchive archive({.objects = {SaveMovie(500)}});
    malloc_trim(0);
    bool isWell = true;
    std::ofstream("/proc/self/clear_refs") << 5; // the peak begins anew
    ReadStudy(application, archive, 1, [&](DMLumedraApp& app, const User&) {
        LoadImages(app);
        if (FindVisibleViews().empty())
            throw std::runtime_error("The movie is not seen.");
        isWell &= Tell("500 MB of angiography: peak", GetPeakMegabytes(), 700, "MB");
    });
    for (const int megabytes : {400, 800})
        ReadStudy(application, archive, 1, [&](DMLumedraApp& app, const User& user) {
            const double before = GetHoldings().megabytes;
            {
                const MemoryLimit limit(megabytes);
                LoadImages(app);
                Wait(1s);
            }
            isWell &= Tell("with " + std::to_string(megabytes) + " MB for them: kept", GetHoldings().megabytes - before,
                           100, "MB"); // by the windows
            if (user.lastMessage.find("Not enough memory.") == std::string::npos) {
                std::cout << "The user reads: " << user.lastMessage << std::endl;
                isWell = false;
            }
        });
    return isWell;
}

// Images that arrive

// How long it takes from turns of the wheel, whatever else is to be done then, to the painted picture
class Scrolling {
public:
    // The time that 95 % of them take at most, and how long this thread then works
    struct Result {
        double milliseconds, processorMilliseconds;
    };

    explicit Scrolling(DMFrameView& view) : view(view) {
        pthread_getcpuclockid(pthread_self(), &processorClock);
        hand = std::jthread([this](const std::stop_token& stop) { Turn(stop); });
    }

    Result End() {
        hand.request_stop();
        test::ProcessEventsUntil([this] { return hasEnded.load(); });
        const auto getLongest = [](std::vector<double>& times) {
            std::ranges::sort(times);
            return times.at(times.size() * 95 / 100);
        };
        return {getLongest(times), getLongest(processorTimes)};
    }

private:
    void Turn(const std::stop_token& stop) {
        for (int step = 0; !stop.stop_requested(); ++step) {
            std::this_thread::sleep_for(50ms);
            const auto begin = Clock::now();
            platform::PostToUserInterfaceThread([this, step, begin, before = GetProcessorTime()] {
                TurnWheel(view, step / 20 % 2 == 0 ? 1 : -1);
                view.repaint();
                times.push_back(Milliseconds(Clock::now() - begin).count());
                processorTimes.push_back(GetProcessorTime() - before);
            });
        }
        platform::PostToUserInterfaceThread([this] { hasEnded = true; });
    }

    double GetProcessorTime() const {
        timespec time{};
        clock_gettime(processorClock, &time);
        return 1e3 * static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e6;
    }

    DMFrameView& view;
    clockid_t processorClock{};
    std::vector<double> times, processorTimes;
    std::atomic<bool> hasEnded = false;
    std::jthread hand;
};

bool MeasureArrivingImages(platform::Application& application) {
    constexpr int slices = 1000, matrix = 512;
    const test::PracticeArchive archive({.objects = {SaveSlices(slices, matrix)}, .orders = {"fault image delay 35"}});
    bool isWell = true;
    ReadStudy(application, archive, 1, [&](DMLumedraApp& app, const User&) {
        const auto begin = Clock::now();
        const double before = GetProcessorSeconds();
        app.OnCmdMsg(command::ViewImages);
        test::ProcessEventsUntil([&] { return !FindVisibleViews().empty(); });
        Scrolling scrolling(*FindVisibleViews().front());
        WaitForImages(app);
        const double seconds = Milliseconds(Clock::now() - begin).count() / 1000;
        const double processorSeconds = GetProcessorSeconds() - before;
        std::cout << slices << " slices arrive at " << 2. * matrix * matrix * slices / megabyte / seconds << " MB/s\n";
        const auto [step, processorStep] = scrolling.End();
        std::cout << "A wheel step (95 %) works for " << processorStep << " ms\n";
        isWell &= Tell("while images arrive: wheel step (95 %)", step, 8, "ms");
        isWell &= Tell("1,000 slices: processor time", processorSeconds, 4, "s");
    });
    return isWell;
}

// Linked series that show each place many times, as those of diffusion and perfusion do

std::filesystem::path SaveRepeatedSlices(int places, int repeats) {
    auto slices = samples::CtThorax({.matrix = 64, .images = places});
    slices.erase(slices.begin()); // the localizer
    samples::Images images;
    for (const std::string series : {"1", "2"})
        for (int number = 0; number < places * repeats; ++number)
            images.push_back([=, make = slices[static_cast<std::size_t>(number % places)]] {
                auto dataset = make();
                const std::string uid = "1.2.3." + series, instance = std::to_string(number + 1);
                dataset->putAndInsertString(DCM_SeriesInstanceUID, uid.c_str());
                dataset->putAndInsertString(DCM_SOPInstanceUID, (uid + "." + instance).c_str());
                dataset->putAndInsertString(DCM_InstanceNumber, instance.c_str());
                dataset->putAndInsertString(DCM_Modality, "MR");
                return dataset;
            });
    return samples::Save({images}, test::SandboxFolder() / "repeated");
}

bool MeasureLinkedSeries(platform::Application& application) {
    const test::PracticeArchive archive({.objects = {SaveRepeatedSlices(60, 60)}});
    bool isWell = true;
    ReadStudy(application, archive, 2, [&](DMLumedraApp& app, const User&) {
        LoadImages(app);
        DMFrameView& view = *FindVisibleViews().front();
        view.OnCmdMsg(command::LinkViewports, 0, {});
        Wait(1s); // what follows from the images
        isWell &= Tell("2 linked series of 3,600: longest wheel step", Scroll(view), 20, "ms");
        view.OnCmdMsg(command::LinkViewports, 0, {});
    });
    return isWell;
}

} // namespace

bool MeasureSteadySpeed(platform::Application& application) {
    const std::pair<const char*, bool (*)(platform::Application&)> measurements[] = {
        {"settings", MeasureLockedSettings}, {"viewports", MeasureEmptyViewports}, {"arrival", MeasureArrivingImages},
        {"memory", MeasureLargeImages},      {"links", MeasureLinkedSeries},
    };
    const QStringList chosen = QCoreApplication::arguments().mid(2); // none: all
    bool isWell = true;
    for (const auto& [name, measure] : measurements)
        if (chosen.isEmpty() || chosen.contains(name))
            isWell &= measure(application);
    return isWell;
}
