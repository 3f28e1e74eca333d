#pragma once

#include "DicomDataModel/DMDicomObserver.h"
#include "DicomDataModel/DMTaskPool.h"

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

    // False when nobody has asked for the data set.
    bool OnDatasetReceived(std::unique_ptr<DMDataset> dataset);
    // Lets the pool of servers serve the association.
    void PostStorageCommand(std::shared_ptr<DMDicomAssociation> association);
    bool IsServerWanted() const; // other associations wait for one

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

    void ServeOne() override; // accepts at most one association

    const std::shared_ptr<DMDicomScpObserver> observer = std::make_shared<DMDicomScpObserver>(*this);
    std::mutex expectedImagesLock;
    std::vector<ExpectedImage> expectedImages;
    int lastRegistration = 0;
};
