#include "DicomDataModel/Tasks/DMDicomTasking.h"

#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "DicomDataModel/Storage/DMDicomTaskSCP.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Windows/UserInterfaceThread.h"

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto endTime = 5s; // for operations that do not notice at once that they are cancelled

std::mutex instanceLock;
std::atomic<DMDicomTasking*> instance; // owned; the pools' own threads use it until the last one has ended

} // namespace

DMDicomTasking::ExpectedImage::ExpectedImage(DMDicomTaskSCP& service, const std::string& sopInstanceUid,
                                             DMDicomObserver& observer, const std::string& studyInstanceUid,
                                             const std::string& patientId)
    : service(service), registration(service.ExpectImage(sopInstanceUid, observer, studyInstanceUid, patientId)) {}

DMDicomTasking::ExpectedImage::~ExpectedImage() {
    service.WithdrawImage(registration);
}

DMDicomTasking::DMDicomTasking()
    : pools{std::make_unique<DMDicomTaskSCP>(),
            std::make_unique<DMTaskPool>(5, "DicomMultiSCPTaskPool"),
            std::make_unique<DMTaskPool>(5, "DicomMultiSCUTaskPool"),
            std::make_unique<DMTaskPool>(1, "DicomSingleSCUTaskPool"),
            std::make_unique<DMTaskPool>(1, "DicomLargeImagesTaskPool"),
            std::make_unique<DMTaskPool>(1, "DicomWritingTaskPool"),
            std::make_unique<DMTaskPool>(5, "DicomAttributesTaskPool"),
            std::make_unique<DMTaskPool>(1, "DicomMediumTaskPool"),
            std::make_unique<DMTaskPool>(1, "DicomReceiversTaskPool")} {}

DMDicomTasking::~DMDicomTasking() = default;

DMDicomTasking& DMDicomTasking::Instance() {
    if (DMDicomTasking* existing = instance)
        return *existing;
    const std::lock_guard guard(instanceLock);
    if (instance == nullptr) {
        instance = new DMDicomTasking;
        for (const auto& pool : instance.load()->pools)
            pool->Start();
    }
    return *instance;
}

void DMDicomTasking::DestroyInstance() {
    const std::lock_guard guard(instanceLock);
    if (instance == nullptr)
        return;
    if (!instance.load()->Stop()) {
        LogTrace(LogLevel::Error, "An archive operation does not end.");
        return;
    }
    delete instance.exchange(nullptr);
    DMDicomConnectionPool::Instance().CleanupConnections(true);
}

bool DMDicomTasking::Stop() {
    for (const auto& pool : pools)
        pool->Stop();
    const auto end = Clock::now() + endTime;
    bool haveEnded = false;
    platform::WaitUntil([&] { // which serves those who need the user-interface thread to come to an end
        DMDicomConnectionPool::Instance().CancelAll(); // each time: an operation may open one connection after another
        haveEnded = std::ranges::all_of(pools, [](const auto& pool) { return pool->WaitForEnd(0ms); });
        return haveEnded || Clock::now() > end;
    });
    return haveEnded;
}

bool DMDicomTasking::PostRequest(DicomPostType type, std::unique_ptr<DMMethodRequest> request) {
    return pools.at(static_cast<std::size_t>(type))->Enqueue(std::move(request));
}

DMDicomTasking::ExpectedImage DMDicomTasking::ExpectImage(const std::string& sopInstanceUid, DMDicomObserver& observer,
                                                          const std::string& studyInstanceUid,
                                                          const std::string& patientId) {
    return {static_cast<DMDicomTaskSCP&>(*pools[0]), sopInstanceUid, observer, studyInstanceUid, patientId};
}
