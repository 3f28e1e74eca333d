#pragma once

#include "DicomDataModel/Storage/DicomGuest.h"
#include "DicomDataModel/Tasks/DMSubjectTask.h"

class DMDicomTaskSCP;

// Serves a guest as long as it brings an expected image, and else for a moment. Then others get their turn.
class DMDicomScpCommand : public DMSubjectTask {
public:
    DMDicomScpCommand(DMDicomTaskSCP& service, DicomGuest guest);
    ~DMDicomScpCommand() override;

    void Execute(DMDicomMessenger& messenger) override;

private:
    void Take(const DUL_PDV& fragment, DMDicomMessenger& messenger);
    DicomPart AnswerCommand();
    void AnswerEcho();
    void AnswerStore(DMDicomMessenger& messenger);
    std::uint16_t TakeImage(DMDicomMessenger& messenger); // answers the status

    DMDicomTaskSCP& service;
    DicomGuest guest; // without an association once it waits for its next turn
};
