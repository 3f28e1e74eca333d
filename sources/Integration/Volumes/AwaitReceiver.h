#pragma once

#include "DicomDataModel/Tasks/DMSubjectTask.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <memory>

class DMLumedraDocObserver;

// The first request of a transfer to a program that has only just been started: waits until it answers. When it does
// not, the transfer is cancelled.
class AwaitReceiver : public DMSubjectTask {
public:
    using Observer = std::shared_ptr<DMLumedraDocObserver>;

    static void Post(const DMArchiveLocation& receiver, const Observer& observer);

    AwaitReceiver(const DMArchiveLocation& receiver, Observer observer)
        : receiver(receiver), observer(std::move(observer)) {}
    void Execute(DMDicomMessenger& messenger) override;

private:
    const DMArchiveLocation receiver;
    const Observer observer;
};
