#pragma once

#include "DicomDataModel/Storage/DicomWaitingRoom.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "DicomDataModel/Tasks/DMTaskPool.h"

// The storage service: takes in the images that archives send for a C-MOVE, and hands each to whoever asked for it. Its
// own thread accepts the associations; the threads of another pool serve them.
//
// Everybody on the network can call, by mistake or on purpose, and one rule holds for all. No thread ever waits for a
// caller: it gets one when a whole packet has come from it, and memory only for that packet and for an expected image.
// The number of places is limited. Whoever comes when all are taken gets the place of the caller that was of no use for
// the longest time; those that have brought an expected image are the last to go.
class DMDicomTaskSCP : public DMTaskPool {
public:
    DMDicomTaskSCP();

    // The observer's Finish gets the next data set with this SOP Instance UID, in the order of registration, and others
    // until one is of this study and patient, as far as they are given: archives that have an image in several studies,
    // or for several patients, send it of each. It must not register others. After WithdrawImage the observer is not
    // touched any more.
    int ExpectImage(const std::string& sopInstanceUid, DMDicomObserver& requester,
                    const std::string& studyInstanceUid = "", const std::string& patientId = "");
    void WithdrawImage(int registration);
    bool IsExpected(const std::string& sopInstanceUid); // else the image need not even be received

    // False when nobody has asked for the data set.
    bool OnDatasetReceived(std::unique_ptr<DMDataset> dataset);
    void TellFailure(const std::string& sopInstanceUid, const DMException& reason); // to those who expect the image
    void WaitForMessage(DicomGuest guest);                                          // and serve it then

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
        std::string studyInstanceUid; // empty when any will do
        std::string patientId;        // likewise
        bool hasOther = false;        // of another study or patient, which has to do when no other comes
    };

    void ServeOne() override; // has those served who have spoken, and accepts at most one association
    void PostStorageCommand(DicomGuest guest);
    void MakeRoom();

    const std::shared_ptr<DMDicomScpObserver> observer = std::make_shared<DMDicomScpObserver>(*this);
    std::mutex expectedImagesLock;
    std::vector<ExpectedImage> expectedImages;
    int lastRegistration = 0;
    std::vector<std::shared_ptr<DMDicomAssociation>> associations; // of all guests
    DicomWaitingRoom waitingRoom;                                  // for those who are not being served
};
