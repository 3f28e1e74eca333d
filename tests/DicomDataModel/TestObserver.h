#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"

// An observer that waits for a data set.
class TestObserver : public DMDicomObserver {
public:
    bool Finish(std::unique_ptr<DMDataset> dataset) override {
        {
            const std::lock_guard guard(textLock);
            value = std::move(dataset);
        }
        SetIdle();
        return true;
    }
    std::unique_ptr<DMDataset> TakeValue() { // null when none has come
        const std::lock_guard guard(textLock);
        return std::move(value);
    }

    void OnResult(DMDicomTreeElement*) override {}
    void OnError(const DMException&, DMDicomTreeElement*) override {}
    void ProgressStart() override {}
    void ProgressStep() override {}
    void ProgressEnd() override {}

private:
    std::unique_ptr<DMDataset> value;
};
