#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

#include <QCoreApplication>

#include <iostream>

namespace {

constexpr const char* usage = R"(practice-workstation TITLE PORT ARCHIVE-TITLE ARCHIVE-PORT
Finds the newest study of an archive on this machine and loads all of its images, just as the workstation does, but
shows none. TITLE and PORT are its own: the archive has to know them. Writes what went wrong and then
"loaded N of M images in S s"; ends with 0 when all have come.
)";

class Observer : public DMDicomObserver {
public:
    void OnResult(DMDicomTreeElement*) override { ++results; }
    void OnError(const DMException& exception, DMDicomTreeElement*) override { ++errors[exception.GetDescription()]; }
    void ProgressStart() override {}
    void ProgressStep() override {}
    void ProgressEnd() override {}

    std::size_t results = 0;
    std::map<std::string, std::size_t> errors; // with the number of times
};

// Waits until so many operations have ended. Answers how many did so well.
std::size_t WaitFor(const Observer& observer, std::size_t operations) {
    const auto countErrors = [&] {
        std::size_t count = 0;
        for (const auto& [text, times] : observer.errors)
            count += times;
        return count;
    };
    platform::WaitUntil([&] { return observer.results + countErrors() >= operations; });
    for (const auto& [text, times] : observer.errors)
        std::cout << times << " x " << text << '\n';
    return observer.results;
}

bool LoadNewestStudy(const DMArchiveLocation& archive) {
    const auto makeProfile = [&]() -> DMQueryProfile {
        return {&archive, nullptr, DMSelectionFilter(SelectionType::MostRecentStudy)};
    };
    DMWorkList workList;
    const auto finder = std::make_shared<Observer>();
    DMPACSWorkflowProxy::Query(workList, finder, makeProfile());
    WaitFor(*finder, 1);

    const auto start = std::chrono::steady_clock::now();
    const auto images = workList.GetImages();
    const auto loader = std::make_shared<Observer>();
    for (auto* image : images)
        DMPACSWorkflowProxy::Query(*image, loader, makeProfile());
    const auto loaded = WaitFor(*loader, images.size());
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    std::cout << "loaded " << loaded << " of " << images.size() << " images in " << time.count() << " s" << std::endl;
    return !images.empty() && loaded == images.size();
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 5) {
        std::cerr << usage;
        return 2;
    }
    QCoreApplication application(argc, argv);
    bool isWhole = false;
    try {
        InitDicomNetwork(std::stoi(argv[2]), argv[1]);
        isWhole =
            LoadNewestStudy({"", "127.0.0.1", argv[3], std::stoi(argv[4]), ArchiveLocationType::Archive, "", false, 0});
    } catch (const std::exception& exception) {
        std::cerr << exception.what() << '\n';
    }
    DMDicomTasking::DestroyInstance();
    return isWhole ? 0 : 1;
}
