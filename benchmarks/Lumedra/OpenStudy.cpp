#include "OpenStudy.h"

#include "Holdings.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "RunProgram.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "Support/ForeignArchive.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"
#include "User.h"
#include "samples/SampleStudies.h"

#include <iostream>

using namespace std::chrono_literals;

namespace {

struct Result {
    Milliseconds toFirstPicture{}, toAllImages{};
    double megabytes = 0, afterNextQuery = 0;
};

bool IsPictureSeen() {
    return std::ranges::any_of(FindVisibleViews(), [](DMFrameView* view) {
        const RECT& rect = view->GetPixelManager().GetImageRect();
        return rect.right > rect.left;
    });
}

Result OpenNewestStudy(platform::Application& application, const ArchiveAddress& archive, int rowsAndColumns) {
    User user;
    Result result;
    RunProgram(application, archive, [&](DMLumedraApp& app) {
        auto& document = app.GetDocument();
        AskForWorkList(document);
        const DMHangingProtocol grid({{true, rowsAndColumns, rowsAndColumns, true}}, "Grid");
        document.GetHangingProtocolManager().AddHangingProtocol(grid);
        document.GetHangingProtocolManager().SelectHangingProtocol(grid.GetName());

        const double before = GetHoldings().megabytes;
        const auto start = Clock::now();
        app.OnCmdMsg(command::ViewImages);
        test::ProcessEventsUntil(IsPictureSeen, 60s);
        result.toFirstPicture = Clock::now() - start;
        test::ProcessEventsUntil([&] { return document.GetDisplaySets().AreSelectedImagesLoaded(); }, 60s);
        result.toAllImages = Clock::now() - start;
        test::ProcessEventsUntil([&] { return document.GetOperations().GetRunning().empty(); }, 60s);
        result.megabytes = GetHoldings().megabytes - before;
        QueryPACSProfile(document, *document.GetPACSProfileManager().GetSelectedProfile());
        test::ProcessEventsUntil([&] { return document.GetQueries().IsIdle(); }, 60s);
        test::ProcessEventsUntil([end = Clock::now() + 500ms] { return Clock::now() > end; }); // what follows from it
        result.afterNextQuery = GetHoldings().megabytes - before;
        user.isPatient = false;
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    return result;
}

} // namespace

bool MeasureOpening(platform::Application& application) {
    constexpr int matrix = 512;
    constexpr double megabyte = 1024. * 1024;
    std::cout << std::fixed << std::setprecision(0);
    for (const int slices : {500, 1000}) {
        const auto folder = samples::Save({samples::CtThorax({.matrix = matrix, .images = slices})},
                                          test::SandboxFolder() / ("ct" + std::to_string(slices)));
        const auto measure = [&](const char* name, const ArchiveAddress& archive) {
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
    return true;
}
