#include "StudyDataModel/Workflows/DMCMoveObserver.h"

#include "DicomDataModel/DMDataset.h"

bool DMCMoveObserver::Finish(std::unique_ptr<DMDataset> dataset) {
    const std::lock_guard guard(lock);
    image = std::move(dataset);
    arrival.notify_all();
    return true;
}

std::unique_ptr<DMDataset> DMCMoveObserver::WaitForImage(std::chrono::milliseconds limit, const std::stop_token& stop) {
    std::unique_lock guard(lock);
    arrival.wait_for(guard, stop, limit, [this] { return image != nullptr; });
    return std::move(image);
}
