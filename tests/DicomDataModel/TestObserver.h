#pragma once

#include "DicomDataModel/DMDicomObserver.h"

// An observer that only waits.
class TestObserver : public DMDicomObserver {
public:
    void OnResult(DMDicomTreeElement*) override {}
    void OnError(const DMException&, DMDicomTreeElement*) override {}
    void ProgressStart() override {}
    void ProgressStep() override {}
    void ProgressEnd() override {}
};
