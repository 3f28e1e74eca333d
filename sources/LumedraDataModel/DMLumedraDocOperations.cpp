#include "DicomDataModel/DMDataset.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/DMLumedraWorkflow.h"

// Archive operations and their observers.

std::shared_ptr<DMLumedraDocObserver> DMLumedraDoc::CreateObserver() {
    constexpr std::size_t mostObservers = 100;
    auto observer = std::make_shared<DMLumedraDocObserver>();
    observer->SetWindow(mainWindow);
    observers.push_front({observer});
    if (observers.size() > mostObservers)
        observers.pop_back(); // an operation that still runs keeps its observer
    return observer;
}

std::shared_ptr<DMLumedraDocObserver> DMLumedraDoc::GetLastObserver() const {
    return observers.empty() ? nullptr : observers.front().observer;
}

bool DMLumedraDoc::IsIdle(const DMLumedraDocObserver* observer) const {
    if (!observer)
        observer = GetLastObserver().get();
    return !observer || !observer->IsPending();
}

void DMLumedraDoc::DecrementObserverPending(DMLumedraDocObserver* observer) {
    if (!observer)
        observer = GetLastObserver().get();
    if (observer)
        observer->DecrementPending();
}

void DMLumedraDoc::CancelAllOperations() {
    std::vector<std::shared_ptr<DMLumedraDocObserver>> toCancel;
    for (auto& [observer, isCancelled] : observers)
        if (!std::exchange(isCancelled, true))
            toCancel.push_back(observer);
    for (const auto& observer : toCancel)
        DMLumedraWorkflow(observer).CancelRunningOperations();
}

bool DMLumedraDoc::IsObserverCancelled(const DMLumedraDocObserver& observer) const {
    return std::ranges::any_of(
        observers, [&](const auto& entry) { return entry.observer.get() == &observer && entry.isCancelled; });
}

void DMLumedraDoc::StoreDatasetToArchive(DMDataset& dataset, const DMArchiveLocation* location) {
    if (!location)
        location = profileManager.GetSelectedProfile()->GetArchiveLocation();
    if (!location)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid pointer to the archive location.\n");
    std::string sopClassUid;
    dataset.GetValueString(tag::SOPClassUID, sopClassUid);
    DMLumedraWorkflow::StoreDataset(dataset, *location, sopClassUid, false);
}

void DMLumedraDoc::MarkDiagnosed(DMDicomTreeElement& element) {
    DMPACSProfile profile = *profileManager.GetDefaultProfile();
    if (!profile.GetArchiveLocation())
        profile.SetArchiveLocation(archiveLocations.GetWorkingArchiveLocation());
    DMLumedraWorkflow(CreateObserver()).SetAttributes(element, tag::Diagnosed, "Y", profile);
}
