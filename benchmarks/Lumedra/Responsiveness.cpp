#include "Responsiveness.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "RunProgram.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"
#include "User.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dcdatset.h>

#include <iomanip>
#include <iostream>
#include <sstream>

using namespace std::chrono_literals;

namespace {

constexpr Milliseconds longestPause = 100ms;
constexpr Milliseconds longestEnd = 2s;

// The longest time in which no event was handled.
class Pulse {
public:
    Pulse() {
        QObject::connect(&timer, &QTimer::timeout, [this] { Beat(); });
        timer.setTimerType(Qt::PreciseTimer);
        timer.start(5);
    }
    void Restart() {
        last = Clock::now();
        longest = {};
    }
    Milliseconds GetLongestPause() {
        Beat();
        return longest;
    }

private:
    void Beat() {
        const auto now = Clock::now();
        longest = std::max<Milliseconds>(longest, now - last);
        last = now;
    }

    QTimer timer;
    Clock::time_point last = Clock::now();
    Milliseconds longest{};
};

struct Program {
    DMLumedraApp& app;
    DMLumedraDoc& document;
    DMDicomTreeElement& patient;

    DMDicomTreeElement& GetStudy() { return *patient.GetChildren().front(); }
    DMPACSProfile& GetProfile() { return *document.GetPACSProfileManager().GetSelectedProfile(); }
    DMArchiveLocation& GetLocation() { return *GetProfile().GetArchiveLocation(); }
};

struct Operation {
    const char* name;
    std::function<void(Program&)> start;
    bool isChange = false; // goes on when all operations are cancelled, and is finished at the end
};

const Operation operations[] = {
    {"query", [](Program& program) { QueryPACSProfile(program.document, program.GetProfile()); }},
    {"select a study",
     [](Program& program) {
         program.GetStudy().RemoveAllChildren(); // they are not known yet
         program.document.GetQueries().ClearSelection();
         program.document.GetQueries().ExpandTreeElements({&program.GetStudy()}, {});
     }},
    {"expand a patient",
     [](Program& program) {
         program.document.GetQueries().ClearSelection();
         program.document.GetQueries().ExpandTreeElements({&program.patient}, {});
     }},
    {"load images", [](Program& program) { program.app.OnCmdMsg(command::ViewImages); }},
    {"store a report",
     [](Program& program) {
         DMDataset report(samples::CrThorax({.number = 7, .matrix = 16}).front()());
         program.document.StoreDatasetToArchive(report);
     }},
    {"save an attribute",
     [](Program& program) {
         program.document.GetOperations().GetAttributeWriter().Store(program.GetStudy(), tag::StudyDescription, "Chest",
                                                                     program.GetProfile());
     },
     true},
    {"mark as diagnosed", [](Program& program) { program.document.MarkDiagnosed(program.GetStudy()); }, true},
    {"log in", [](Program& program) { DMLumedraWorkflow::Authenticate("anna", "secret", program.GetLocation()); }},
    {"nothing", {}},
};

struct Result {
    Milliseconds pause{};
    bool isCancelled = false;
    Milliseconds end{};
};

class Measurement {
public:
    Measurement(platform::Application& application, test::PracticeArchive& archive)
        : application(application), archive(archive) {}

    Result Run(const Operation& operation, const std::function<void()>& disturbArchive) {
        User user;
        Result result;
        Clock::time_point exit;
        RunProgram(application, {archive.AeTitle(), archive.Port()}, [&](DMLumedraApp& app) {
            Program program = Prepare(app);
            disturbArchive();
            result.isCancelled = Observe(program, operation, user, result.pause);
            QTimer::singleShot(300, &application, [&] {
                user.isPatient = false;
                exit = Clock::now();
                app.OnCmdMsg(command::ExitWithoutQuestion);
            });
            user.isPatient = true;
            Start(program, operation);
        });
        result.end = Clock::now() - exit;
        return result;
    }

private:
    static Program Prepare(DMLumedraApp& app) {
        auto& document = app.GetDocument();
        AskForWorkList(document);
        test::ProcessEventsUntil([end = Clock::now() + 200ms] { return Clock::now() > end; }); // what follows from it
        return {app, document, *document.GetWorkList().GetSelectedPatient()};
    }

    // The program goes on in spite of what a cancelled operation throws.
    void Start(Program& program, const Operation& operation) {
        isWaitingForIt = true;
        try {
            if (operation.start)
                operation.start(program);
        } catch (const DMException&) {
        }
        isWaitingForIt = false;
    }

    bool IsUnderWay(Program& program) const {
        return isWaitingForIt || !program.document.GetOperations().GetRunning().empty() ||
               !program.document.GetOperations().GetAttributeWriter().IsIdle();
    }

    // Whether the user could cancel it, or a change of the archive went on in spite of that.
    bool Observe(Program& program, const Operation& operation, User& user, Milliseconds& pause) {
        constexpr auto patience = 1500ms;
        Pulse pulse;
        Clock::time_point cancel;
        QTimer::singleShot(patience, &application, [&] {
            if (!IsUnderWay(program) && operation.start)
                throw std::runtime_error(std::string("It is over already: ") + operation.name);
            cancel = Clock::now();
            user.isPatient = false;
            program.app.GetViewerManager().GetMainWorklistViewer()->GetActions().Execute(command::CancelLoading);
        });
        pulse.Restart();
        Start(program, operation);
        test::ProcessEventsUntil([&] { return cancel != Clock::time_point(); });
        const auto wasStopped = [&] { return operation.isChange || !IsUnderWay(program); };
        const bool isCancelled = test::ProcessEventsUntil(wasStopped, 500ms) && Clock::now() - cancel < 500ms;
        pause = pulse.GetLongestPause();
        return isCancelled;
    }

    platform::Application& application;
    test::PracticeArchive& archive;
    bool isWaitingForIt = false; // the program's own code
};

std::filesystem::path SaveStudy() {
    const auto folder = test::SandboxFolder() / "studies";
    std::filesystem::create_directory(folder);
    int number = 0;
    for (const auto& makeImage : samples::CtThorax({.matrix = 64, .images = 40}))
        samples::Save(*makeImage(), folder / std::to_string(++number));
    return folder;
}

} // namespace

bool MeasureResponsiveness(platform::Application& application) {
    test::PracticeArchive archive({.objects = {SaveStudy()}});
    Measurement measurement(application, archive);

    const struct {
        const char* name;
        std::function<void()> begin, end;
    } disturbances[] = {
        {"silent", [&] { archive.Order("fault any silence"); }, [&] { archive.Order("clear"); }},
        {"3 s late", [&] { archive.Order("fault any delay 3000"); }, [&] { archive.Order("clear"); }},
        {"stopped", [&] { archive.Suspend(); }, [&] { archive.Resume(); }},
    };
    bool isAllWell = true;
    std::ostringstream table; // shown at once, behind what the program logs
    table << "archive   operation            longest pause   cancelled   end of the program\n" << std::fixed;
    for (const auto& [name, begin, end] : disturbances)
        for (const auto& operation : operations) {
            const Result result = measurement.Run(operation, begin);
            end();
            const bool isWell = result.pause <= longestPause && result.isCancelled && result.end <= longestEnd;
            isAllWell &= isWell;
            table << std::left << std::setw(10) << name << std::setw(21) << operation.name << std::right
                  << std::setw(10) << std::setprecision(0) << result.pause.count() << " ms" << std::setw(12)
                  << (operation.isChange   ? "goes on"
                      : result.isCancelled ? "yes"
                                           : "NO")
                  << std::setw(16) << std::setprecision(2) << result.end.count() / 1000 << " s"
                  << (isWell ? "" : "   too long") << "\n";
        }
    std::cout << table.str();
    return isAllWell;
}
