#include "WorklistViewer/QualityControl/Actions/WaitForArchive.h"

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/Log.h"

namespace {

class Observer : public DMLumedraDocObserver {
    void OnError(const DMException& exception, DMDicomTreeElement* element) override {
        LogException(LogLevel::Error, exception);
        AddFailure(element, exception.GetDescription());
    }
};

} // namespace

void WaitForArchive(const std::function<void(DMLumedraWorkflow&)>& start) {
    const auto observer = std::make_shared<Observer>();
    DMLumedraWorkflow workflow(observer);
    start(workflow);
    observer->WaitWhileRunning();
    if (observer->IsCancelled())
        throw DMException(DMDicomErrorCode::USER_CANCELLED, "");
    if (const auto failures = observer->GetFailures(); !failures.empty())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, failures.front().reason);
}
