#pragma once

#include "DicomDataModel/DMSubjectTask.h"

#include <memory>

class DMDicomAssociation;
class DMDicomTaskSCP;
struct DicomMessage;

// Serves an association that a peer has opened. It ends with this command, unless the peer makes a pause while others
// wait for the thread: then it goes to the end of the queue.
class DMDicomScpCommand : public DMSubjectTask {
public:
    DMDicomScpCommand(DMDicomTaskSCP& service, std::shared_ptr<DMDicomAssociation> association);
    ~DMDicomScpCommand() override;

    void Execute(DMDicomMessenger& messenger) override;

private:
    void Answer(const DicomMessage& message, DMDicomMessenger& messenger);
    void AnswerStore(const DicomMessage& message, DMDicomMessenger& messenger);
    void AnswerEcho(const DicomMessage& message);

    DMDicomTaskSCP& service;
    std::shared_ptr<DMDicomAssociation> association; // null when it was passed on
};
