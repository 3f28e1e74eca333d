#include "StudyDataModel/Workflows/DMCMoveObserver.h"

#include "DicomDataModel/DataSets/DMDataset.h"

bool DMCMoveObserver::Finish(std::unique_ptr<DMDataset> dataset) {
    const std::lock_guard guard(lock);
    image = std::move(dataset);
    arrival.notify_all();
    return true;
}

void DMCMoveObserver::OnError(const DMException& exception, DMDicomTreeElement*) {
    const std::lock_guard guard(lock);
    failure.emplace(exception);
    arrival.notify_all();
}

std::unique_ptr<DMDataset> DMCMoveObserver::WaitForImage(std::chrono::milliseconds limit, const std::stop_token& stop) {
    std::unique_lock guard(lock);
    arrival.wait_for(guard, stop, limit, [this] { return image || failure; });
    if (!image && failure)
        throw DMException(*failure);
    return std::move(image);
}
