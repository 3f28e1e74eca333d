#include "DicomDataModel/Storage/DMDicomTaskSCP.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "DicomDataModel/Storage/DMDicomScpCommand.h"
#include "DicomDataModel/Storage/DicomListener.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraInfrastructure/Errors/DMException.h"

using namespace std::chrono_literals;

namespace {

using State = DMDicomConnection::State;

constexpr std::size_t maximalGuests = 200; // the listener has as many callers, and all of the program some 1000 files

[[noreturn]] void ThrowWrongMethod(std::source_location where = std::source_location::current()) {
    throw DMException(DMBasicErrorCode::GENERIC, "Wrong Method on Observer", where);
}

} // namespace

DMDicomTaskSCP::DMDicomTaskSCP() : DMTaskPool(1, "DicomSingleSCPTaskPool") {}

void DMDicomTaskSCP::ServeOne() {
    for (DicomGuest& guest : waitingRoom.TakeReady())
        PostStorageCommand(std::move(guest));
    std::erase_if(associations, [](const auto& association) { return association->GetState() == State::Closed; });
    DMDicomConnectionPool& pool = DMDicomConnectionPool::Instance();
    pool.CleanupConnections(false);
    if (associations.size() >= 2 * maximalGuests) // some were sent away, but have not noticed it yet
        return std::this_thread::sleep_for(1ms);
    if (auto association = pool.AcceptIncomingAssociation(waitingRoom.GetDescriptor())) {
        MakeRoom();
        associations.push_back(association);
        WaitForMessage({.association = std::move(association)});
    }
}

void DMDicomTaskSCP::MakeRoom() {
    if (associations.size() < maximalGuests)
        return;
    const auto useless = std::ranges::min_element(associations, {}, [](const auto& association) {
        return std::pair(association->IsCancelled(), association->GetMerit());
    });
    (*useless)->Cancel();
}

void DMDicomTaskSCP::PostStorageCommand(DicomGuest guest) {
    DMDicomTasking::Instance().PostRequest(
        DicomPostType::MultiSCP,
        std::make_unique<DMMethodRequest>(std::make_unique<DMDicomScpCommand>(*this, std::move(guest)),
                                          std::make_unique<DMDicomMessenger>(nullptr, observer)));
}

void DMDicomTaskSCP::WaitForMessage(DicomGuest guest) {
    waitingRoom.Add(std::move(guest));
}

int DMDicomTaskSCP::ExpectImage(const std::string& sopInstanceUid, DMDicomObserver& requester,
                                const std::string& studyInstanceUid, const std::string& patientId) {
    const std::lock_guard guard(expectedImagesLock);
    expectedImages.push_back({++lastRegistration, sopInstanceUid, &requester, studyInstanceUid, patientId});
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
    LogFaultOfCaller("Image is received but it has not been asked");
    return false;
}

bool DMDicomTaskSCP::OnDatasetReceived(std::unique_ptr<DMDataset> dataset) {
    if (dataset == nullptr)
        return false;
    std::string uid, study, patient;
    dataset->FindStringOrDefault(tag::SOPInstanceUID, uid, "");
    dataset->FindStringOrDefault(tag::StudyInstanceUID, study, "");
    dataset->FindStringOrDefault(tag::PatientID, patient, "");
    const auto isWanted = [&](const ExpectedImage& image) {
        return (image.studyInstanceUid.empty() || image.studyInstanceUid == study) &&
               (image.patientId.empty() || image.patientId == patient);
    };

    // Held until the requester has taken the data set: it may withdraw and go at any time.
    const std::lock_guard guard(expectedImagesLock);
    const auto expected = std::ranges::min_element(expectedImages, {}, [&](const ExpectedImage& image) {
        return std::tuple(image.sopInstanceUid != uid, !isWanted(image), image.hasOther);
    });
    if (expected == expectedImages.end() || expected->sopInstanceUid != uid)
        return false; // it is another one than the command has named, or another copy was faster
    const bool taken = expected->requester->Finish(std::move(dataset));
    if (isWanted(*expected))
        expectedImages.erase(expected);
    else
        expected->hasOther = true;
    return taken;
}

void DMDicomTaskSCP::TellFailure(const std::string& sopInstanceUid, const DMException& reason) {
    const std::lock_guard guard(expectedImagesLock);
    for (const ExpectedImage& image : expectedImages)
        if (image.sopInstanceUid == sopInstanceUid)
            image.requester->OnError(reason, nullptr);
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
