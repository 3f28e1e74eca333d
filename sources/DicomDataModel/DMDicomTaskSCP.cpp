#include "DicomDataModel/DMDicomTaskSCP.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomAssociation.h"
#include "DicomDataModel/DMDicomConnectionPool.h"
#include "DicomDataModel/DMDicomScpCommand.h"
#include "DicomDataModel/DMDicomTasking.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraInfrastructure/Log.h"

namespace {

[[noreturn]] void ThrowWrongMethod(std::source_location where = std::source_location::current()) {
    throw DMException(DMBasicErrorCode::GENERIC, "Wrong Method on Observer", where);
}

} // namespace

DMDicomTaskSCP::DMDicomTaskSCP() : DMTaskPool(1, "DicomSingleSCPTaskPool") {}

void DMDicomTaskSCP::ServeOne() {
    DMDicomConnectionPool& pool = DMDicomConnectionPool::Instance();
    if (auto association = pool.AcceptIncomingAssociation(waitingRoom.GetDescriptor()))
        WaitForMessage(std::move(association));
    for (auto& association : waitingRoom.TakeReady())
        PostStorageCommand(std::move(association));
    pool.CleanupConnections(false);
}

void DMDicomTaskSCP::PostStorageCommand(std::shared_ptr<DMDicomAssociation> association) {
    DMDicomTasking::Instance().PostRequest(
        DicomPostType::MultiSCP,
        std::make_unique<DMMethodRequest>(std::make_unique<DMDicomScpCommand>(*this, std::move(association)),
                                          std::make_unique<DMDicomMessenger>(nullptr, observer)));
}

void DMDicomTaskSCP::WaitForMessage(std::shared_ptr<DMDicomAssociation> association) {
    waitingRoom.Add(std::move(association));
}

int DMDicomTaskSCP::ExpectImage(const std::string& sopInstanceUid, DMDicomObserver& requester) {
    const std::lock_guard guard(expectedImagesLock);
    expectedImages.push_back({++lastRegistration, sopInstanceUid, &requester});
    return lastRegistration;
}

void DMDicomTaskSCP::WithdrawImage(int registration) {
    const std::lock_guard guard(expectedImagesLock);
    std::erase_if(expectedImages, [&](const ExpectedImage& image) { return image.registration == registration; });
}

bool DMDicomTaskSCP::IsExpected(const std::string& sopInstanceUid) {
    const std::lock_guard guard(expectedImagesLock);
    if (std::ranges::find(expectedImages, sopInstanceUid, &ExpectedImage::sopInstanceUid) != expectedImages.end())
        return true;
    LogTrace(LogLevel::Error, "Image is received but it has not been asked");
    return false;
}

bool DMDicomTaskSCP::OnDatasetReceived(std::unique_ptr<DMDataset> dataset) {
    if (dataset == nullptr)
        return false;
    std::string uid;
    dataset->FindStringOrDefault(tag::SOPInstanceUID, uid, "");

    // Held until the requester has taken the data set: it may withdraw and go at any time.
    const std::lock_guard guard(expectedImagesLock);
    const auto expected = std::ranges::find(expectedImages, uid, &ExpectedImage::sopInstanceUid);
    if (expected == expectedImages.end())
        return false; // it is another one than the command has named, or another copy was faster
    const bool taken = expected->requester->Finish(std::move(dataset));
    expectedImages.erase(expected);
    return taken;
}

bool DMDicomTaskSCP::DMDicomScpObserver::Finish(std::unique_ptr<DMDataset> dataset) {
    return service.OnDatasetReceived(std::move(dataset));
}

void DMDicomTaskSCP::DMDicomScpObserver::OnResult(DMDicomTreeElement*) {
    ThrowWrongMethod();
}

void DMDicomTaskSCP::DMDicomScpObserver::OnError(const DMException&, DMDicomTreeElement*) {
    ThrowWrongMethod();
}

void DMDicomTaskSCP::DMDicomScpObserver::ProgressStart() {
    ThrowWrongMethod();
}

void DMDicomTaskSCP::DMDicomScpObserver::ProgressStep() {
    ThrowWrongMethod();
}

void DMDicomTaskSCP::DMDicomScpObserver::ProgressEnd() {
    ThrowWrongMethod();
}
