#pragma once

#include "DicomDataModel/DMSubjectTask.h"

#include <cstdint>
#include <memory>

class DMDicomAssociation;
class DMDicomTaskSCP;
struct DicomMessage;

// Serves an association that a peer has opened until the peer ends it or has nothing to say for a moment.
class DMDicomScpCommand : public DMSubjectTask {
public:
    DMDicomScpCommand(DMDicomTaskSCP& service, std::shared_ptr<DMDicomAssociation> association);
    ~DMDicomScpCommand() override;

    void Execute(DMDicomMessenger& messenger) override;

private:
    void Answer(const DicomMessage& message, DMDicomMessenger& messenger);
    void AnswerStore(const DicomMessage& message, DMDicomMessenger& messenger);
    std::uint16_t TakeImage(const DicomMessage& message, DMDicomMessenger& messenger); // answers the status
    void AnswerEcho(const DicomMessage& message);

    DMDicomTaskSCP& service;
    std::shared_ptr<DMDicomAssociation> association; // null when the peer may go on later
};
