#pragma once

#include "DicomDataModel/DMDicomObserver.h"

#include <chrono>
#include <condition_variable>
#include <stop_token>

// Waits for the image that a C-MOVE brings to the storage service.
class DMCMoveObserver : public DMDicomObserver {
public:
    bool Finish(std::unique_ptr<DMDataset> dataset) override;
    // Null when none has come by then.
    std::unique_ptr<DMDataset> WaitForImage(std::chrono::milliseconds limit, const std::stop_token& stop);

    void OnResult(DMDicomTreeElement*) override {}
    void OnError(const DMException&, DMDicomTreeElement*) override {}
    void ProgressStart() override {}
    void ProgressStep() override {}
    void ProgressEnd() override {}

private:
    std::mutex lock;
    std::condition_variable_any arrival;
    std::unique_ptr<DMDataset> image;
};
