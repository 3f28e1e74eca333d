#include "Crowd.h"

#include "Holdings.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "RunProgram.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/ForeignArchive.h"
#include "Support/Waiting.h"
#include "User.h"
#include "samples/SampleStudies.h"

#include <iostream>
#include <sys/resource.h>

using namespace std::chrono_literals;

namespace {

constexpr int port = 3000;
constexpr Milliseconds longestWait = 2s;

// In several processes: each may only have so many connections, too.
class Crowd {
public:
    explicit Crowd(int thousands) {
        for (int i = 0; i < thousands; ++i)
            processes.push_back(std::make_unique<test::ServerProcess>(
                std::vector<std::string>{test::BuiltProgram("practice-callers"), std::to_string(port), "1000"}));
    }

private:
    std::vector<std::unique_ptr<test::ServerProcess>> processes;
};

class Reader {
public:
    explicit Reader(DMLumedraApp& app) : app(app), document(app.GetDocument()) {}

    void ReadStudy() {
        Measure("search", [&] { AskForWorkList(document); });
        Measure("first picture", [&] {
            app.OnCmdMsg(command::ViewImages);
            WaitUntil([] { return !FindVisibleViews().empty(); });
        });
        while (const auto missing = CountMissingImages())
            Measure("next image to come", [&] { WaitUntil([&] { return CountMissingImages() < missing; }); });
        for (int i = 0; i < 20; ++i)
            Measure("step of the wheel", [&] { Scroll(); });
        Measure("echo to an archive", [] {
            test::ServerProcess({"echoscu", "127.0.0.1", std::to_string(port)}).WaitForEnd();
        });
        mostFiles = std::max(mostFiles, GetHoldings().files);
        app.OnCmdMsg(command::CloseImages);
    }

    const std::map<std::string, Milliseconds>& GetLongestWaits() const { return longestWaits; }
    std::ptrdiff_t GetMostFiles() const { return mostFiles; }

private:
    void Measure(const std::string& answer, const std::function<void()>& ask) {
        const auto start = Clock::now();
        ask();
        longestWaits[answer] = std::max<Milliseconds>(longestWaits[answer], Clock::now() - start);
    }
    static void WaitUntil(const std::function<bool()>& condition) {
        if (!test::ProcessEventsUntil(condition, 60s))
            throw std::runtime_error("Something never comes.");
    }
    std::ptrdiff_t CountMissingImages() const {
        return std::ranges::count_if(document.GetWorkList().GetSelectedImageElements(), [](const auto* image) {
            return !dynamic_cast<const DMImage&>(*image).IsLoaded();
        });
    }
    static void Scroll() {
        for (DMFrameView* const view : FindVisibleViews())
            view->GetParentFrame()->GetActions().Execute(command::NextImage);
        QCoreApplication::processEvents();
    }

    DMLumedraApp& app;
    DMLumedraDoc& document;
    std::map<std::string, Milliseconds> longestWaits;
    std::ptrdiff_t mostFiles = 0;
};

bool ReadAmong(int thousands, platform::Application& application, const ArchiveAddress& archive) {
    bool isWell = true;
    User user;
    RunProgram(application, archive, [&](DMLumedraApp& app) {
        Reader reader(app);
        AskForWorkList(app.GetDocument());
        const Crowd crowd(thousands);
        test::ProcessEventsUntil([end = Clock::now() + 3s] { return Clock::now() > end; }); // until all have called
        int studies = 0;
        for (const auto end = Clock::now() + 30s; Clock::now() < end; ++studies)
            reader.ReadStudy();
        std::cout << studies << " studies among " << 1000 * thousands << " callers, at most " << reader.GetMostFiles()
                  << " open files. The longest wait:\n";
        for (const auto& [answer, wait] : reader.GetLongestWaits()) {
            std::cout << "  " << std::left << std::setw(20) << answer << std::right << std::setw(6) << wait.count()
                      << " ms" << (wait > longestWait ? "   too long" : "") << '\n';
            isWell &= wait <= longestWait;
        }
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    return isWell;
}

} // namespace

bool ReadInCrowd(platform::Application& application) {
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = 1024;
    setrlimit(RLIMIT_NOFILE, &files);

    // It can only send images by calling us.
    const test::ForeignArchive archive(
        test::ForeignArchive::Maker::Dcmqrscp, {{"XQZAE", port}},
        samples::Save({samples::CtThorax({.matrix = 512, .images = 150})}, test::SandboxFolder() / "ct"));
    std::cout << std::fixed << std::setprecision(0);
    const ArchiveAddress address{archive.AeTitle(), archive.Port()};
    const bool isWellAlone = ReadAmong(0, application, address);
    return ReadAmong(10, application, address) && isWellAlone;
}
