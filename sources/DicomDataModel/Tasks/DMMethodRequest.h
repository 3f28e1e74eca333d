#pragma once

#include "DicomDataModel/Tasks/DMDicomMessenger.h"
#include "DicomDataModel/Tasks/DMSubjectTask.h"

#include <ace/Method_Request.h>

#include <memory>

// A task and its messenger on their way through a task pool.
class DMMethodRequest : public ACE_Method_Request {
public:
    DMMethodRequest(std::unique_ptr<DMSubjectTask> command, std::unique_ptr<DMDicomMessenger> messenger)
        : command(std::move(command)), messenger(std::move(messenger)) {}
    ~DMMethodRequest() override;

    int call() override;

private:
    std::unique_ptr<DMSubjectTask> command;
    std::unique_ptr<DMDicomMessenger> messenger;
    bool called = false;
};
