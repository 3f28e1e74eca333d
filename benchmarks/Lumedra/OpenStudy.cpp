#include "OpenStudy.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "Lumedra/DMLumedraApp.h"
#include "LumedraDataModel/DMArchiveLocationList.h"
#include "LumedraDataModel/DMDisplaySetManager.h"
#include "LumedraDataModel/QueryPACSProfile.h"
#include "LumedraDataModel/Settings/DMPACSProfileManager.h"
#include "StudyDataModel/DMHangingProtocolManager.h"
#include "StudyDataModel/DMWorkList.h"
#include "Support/ForeignArchive.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"
#include "User.h"
#include "samples/SampleStudies.h"

#include <fstream>
#include <iomanip>
#include <iostream>

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;
using Milliseconds = std::chrono::duration<double, std::milli>;

constexpr double megabyte = 1024. * 1024;

struct Archive {
    std::string aeTitle;
    int port;
};

struct Result {
    Milliseconds toFirstPicture{}, toAllImages{};
    double megabytes = 0, afterNextQuery = 0;
};

double GetMemory() {
    std::ifstream file("/proc/self/statm");
    double size = 0, resident = 0;
    file >> size >> resident;
    return resident * 4096 / megabyte;
}

bool IsPictureSeen() {
    for (const QWidget* const window : QApplication::topLevelWidgets())
        for (DMFrameView* const view : window->findChildren<DMFrameView*>())
            if (const RECT& rect = view->GetPixelManager().GetImageRect(); rect.right > rect.left && view->isVisible())
                return true;
    return false;
}

Result OpenNewestStudy(platform::Application& application, const Archive& archive, int rowsAndColumns) {
    User user;
    Result result;
    DMLumedraApp app(application);
    if (!app.InitInstance())
        throw std::runtime_error("The program does not start.");
    QTimer::singleShot(0, &application, [&] {
        auto& document = app.GetDocument();
        auto& location = *document.GetArchiveLocations().GetMasterArchiveLocation();
        location.SetHostAddress("127.0.0.1");
        location.SetAETitle(archive.aeTitle);
        location.SetPort(archive.port);
        QueryPACSProfile(document, *document.GetPACSProfileManager().GetProfileByName("Local All Archive"));
        test::ProcessEventsUntil([&] { return document.IsIdle() && document.GetWorkList().HasSelectedImages(); }, 60s);
        const DMHangingProtocol grid({{true, rowsAndColumns, rowsAndColumns, true}}, "Grid");
        document.GetHangingProtocolManager().AddHangingProtocol(grid);
        document.SelectHangingProtocol(grid);

        const double before = GetMemory();
        const auto start = Clock::now();
        app.OnCmdMsg(command::ViewImages);
        test::ProcessEventsUntil(IsPictureSeen, 60s);
        result.toFirstPicture = Clock::now() - start;
        test::ProcessEventsUntil([&] { return document.GetDisplaySets().AreSelectedImagesLoaded(); }, 60s);
        result.toAllImages = Clock::now() - start;
        test::ProcessEventsUntil([&] { return document.GetRunningOperations().empty(); }, 60s);
        result.megabytes = GetMemory() - before;
        QueryPACSProfile(document, *document.GetPACSProfileManager().GetSelectedProfile());
        test::ProcessEventsUntil([&] { return document.IsIdle(); }, 60s);
        test::ProcessEventsUntil([end = Clock::now() + 500ms] { return Clock::now() > end; }); // what follows from it
        result.afterNextQuery = GetMemory() - before;
        user.isPatient = false;
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    app.Run();
    return result;
}

} // namespace

void MeasureOpening(platform::Application& application) {
    constexpr int matrix = 512;
    std::cout << std::fixed << std::setprecision(0);
    for (const int slices : {500, 1000}) {
        const auto folder = samples::Save({samples::CtThorax({.matrix = matrix, .images = slices})},
                                          test::SandboxFolder() / ("ct" + std::to_string(slices)));
        const auto measure = [&](const char* name, const Archive& archive) {
            for (int round = 0; round < 3; ++round) {
                const Result result = OpenNewestStudy(application, archive, slices == 1000 ? 2 : 1);
                std::cout << slices << " slices from " << name << ": first picture " << result.toFirstPicture.count()
                          << " ms, all " << result.toAllImages.count() << " ms; " << result.megabytes << " MB for "
                          << 2. * matrix * matrix * slices / megabyte << " MB of pixels, " << result.afterNextQuery
                          << " MB after the next query" << std::endl;
            }
        };
        {
            const test::PracticeArchive archive({.objects = {folder}, .orders = {"peer XQZAE 127.0.0.1:3000"}});
            measure("an archive that hands them out", {archive.AeTitle(), archive.Port()});
        }
        const test::ForeignArchive archive(test::ForeignArchive::Maker::Dcmqrscp, {{"XQZAE", 3000}}, folder);
        measure("dcmqrscp", {archive.AeTitle(), archive.Port()});
    }
}
