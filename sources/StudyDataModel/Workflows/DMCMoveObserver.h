#pragma once

#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <chrono>
#include <condition_variable>
#include <stop_token>

// Waits for the image that a C-MOVE brings to the storage service.
class DMCMoveObserver : public DMDicomObserver {
public:
    bool Finish(std::unique_ptr<DMDataset> dataset) override;
    // Null when none has come by then. Throws why it cannot come, when that is known.
    std::unique_ptr<DMDataset> WaitForImage(std::chrono::milliseconds limit, const std::stop_token& stop);

    void OnResult(DMDicomTreeElement*) override {}
    void OnError(const DMException& exception, DMDicomTreeElement*) override;
    void ProgressStart() override {}
    void ProgressStep() override {}
    void ProgressEnd() override {}

private:
    std::mutex lock;
    std::condition_variable_any arrival;
    std::unique_ptr<DMDataset> image;
    std::optional<DMException> failure;
};
