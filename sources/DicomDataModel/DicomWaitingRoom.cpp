#include "DicomDataModel/DicomWaitingRoom.h"

#include "DicomDataModel/DMDicomAssociation.h"

#include <sys/epoll.h>
#include <unistd.h>

using namespace std::chrono_literals;

DicomWaitingRoom::DicomWaitingRoom() : descriptor(epoll_create1(EPOLL_CLOEXEC)) {}

DicomWaitingRoom::~DicomWaitingRoom() {
    for (const auto& association : associations)
        association->EndIncoming(false);
    close(descriptor);
}

void DicomWaitingRoom::Add(std::shared_ptr<DMDicomAssociation> association) {
    const std::lock_guard guard(lock);
    epoll_event speaking{.events = EPOLLIN, .data = {}};
    epoll_ctl(descriptor, EPOLL_CTL_ADD, association->GetSocket(), &speaking);
    associations.push_back(std::move(association));
}

DicomWaitingRoom::Associations DicomWaitingRoom::TakeReady() {
    const std::lock_guard guard(lock);
    const auto ready = std::ranges::stable_partition(associations, [](const auto& association) {
        return !association->WaitForData(0ms) && !association->IsCancelled() && !association->IsForgotten();
    });
    Associations taken(std::make_move_iterator(ready.begin()), std::make_move_iterator(ready.end()));
    associations.erase(ready.begin(), ready.end());
    for (const auto& association : taken)
        epoll_ctl(descriptor, EPOLL_CTL_DEL, association->GetSocket(), nullptr);
    return taken;
}
