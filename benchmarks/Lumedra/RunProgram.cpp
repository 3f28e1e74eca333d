#include "RunProgram.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/Waiting.h"

int RunProgram(platform::Application& application, const ArchiveAddress& archive,
               const std::function<void(DMLumedraApp& app)>& work) {
    DMLumedraApp app(application);
    if (!app.InitInstance())
        throw std::runtime_error("The program does not start.");
    auto& location = *app.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
    location.SetHostAddress("127.0.0.1");
    location.SetAETitle(archive.aeTitle);
    location.SetPort(archive.port);
    QTimer::singleShot(0, &application, [&] { work(app); });
    return app.Run();
}

void AskForWorkList(DMLumedraDoc& document) {
    QueryPACSProfile(document, *document.GetPACSProfileManager().GetProfileByName("Local All Archive"));
    const auto isThere = [&] { return document.GetQueries().IsIdle() && document.GetWorkList().HasSelectedImages(); };
    if (!test::ProcessEventsUntil(isThere, std::chrono::minutes(1)))
        throw std::runtime_error("There are no studies.");
}

std::vector<DMFrameView*> FindVisibleViews() {
    std::vector<DMFrameView*> views;
    for (const QWidget* const window : QApplication::topLevelWidgets())
        for (auto* const view : window->findChildren<DMFrameView*>())
            if (view->isVisible() && view->GetCurrentImage())
                views.push_back(view);
    return views;
}
