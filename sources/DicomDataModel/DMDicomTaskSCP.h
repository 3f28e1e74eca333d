#pragma once

#include "DicomDataModel/DMDicomObserver.h"
#include "DicomDataModel/DMTaskPool.h"
#include "DicomDataModel/DicomWaitingRoom.h"

class DMDicomAssociation;

// The storage service: takes in the images that archives send for a C-MOVE, and hands each to whoever asked for it. Its
// own thread accepts the associations; the threads of another pool serve them.
class DMDicomTaskSCP : public DMTaskPool {
public:
    DMDicomTaskSCP();

    // The observer's Finish gets the next data set with this SOP Instance UID, in the order of registration. It must
    // not register others. After WithdrawImage the observer is not touched any more.
    int ExpectImage(const std::string& sopInstanceUid, DMDicomObserver& requester);
    void WithdrawImage(int registration);
    bool IsExpected(const std::string& sopInstanceUid); // else the image need not even be received

    // False when nobody has asked for the data set.
    bool OnDatasetReceived(std::unique_ptr<DMDataset> dataset);
    // Serves the association as soon as its peer says something.
    void WaitForMessage(std::shared_ptr<DMDicomAssociation> association);

private:
    // Gets what arrives. It is nobody's operation and has no progress.
    class DMDicomScpObserver : public DMDicomObserver {
    public:
        explicit DMDicomScpObserver(DMDicomTaskSCP& service) : service(service) {}
        bool Finish(std::unique_ptr<DMDataset> dataset) override;
        void OnResult(DMDicomTreeElement*) override;
        void OnError(const DMException&, DMDicomTreeElement*) override;
        void ProgressStart() override;
        void ProgressStep() override;
        void ProgressEnd() override;

    private:
        DMDicomTaskSCP& service;
    };

    struct ExpectedImage {
        int registration;
        std::string sopInstanceUid;
        DMDicomObserver* requester;
    };

    void ServeOne() override; // accepts at most one association, and wakes those whose peers speak
    void PostStorageCommand(std::shared_ptr<DMDicomAssociation> association);

    const std::shared_ptr<DMDicomScpObserver> observer = std::make_shared<DMDicomScpObserver>(*this);
    std::mutex expectedImagesLock;
    std::vector<ExpectedImage> expectedImages;
    int lastRegistration = 0;
    DicomWaitingRoom waitingRoom;
};
