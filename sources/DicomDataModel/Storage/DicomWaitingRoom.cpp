#include "DicomDataModel/Storage/DicomWaitingRoom.h"

#include <sys/epoll.h>
#include <unistd.h>

using namespace std::chrono_literals;

DicomWaitingRoom::DicomWaitingRoom() : descriptor(epoll_create1(EPOLL_CLOEXEC)) {}

DicomWaitingRoom::~DicomWaitingRoom() {
    for (const DicomGuest& guest : guests)
        guest.association->EndIncoming(false);
    close(descriptor);
}

void DicomWaitingRoom::Add(DicomGuest guest) {
    const std::lock_guard guard(lock);
    const int socket = guest.association->GetSocket();
    epoll_event speaking{.events = EPOLLIN, .data = {.fd = socket}};
    epoll_ctl(descriptor, EPOLL_CTL_ADD, socket, &speaking);
    guests.push_back(std::move(guest));
}

std::vector<DicomGuest> DicomWaitingRoom::TakeReady() {
    std::array<epoll_event, 64> events; // the others come next time
    std::vector<DicomGuest> ready;
    const std::lock_guard guard(lock);
    const std::span speaking(events.data(), std::max(0, epoll_wait(descriptor, events.data(), events.size(), 0)));
    std::erase_if(guests, [&](DicomGuest& guest) {
        DMDicomAssociation& association = *guest.association;
        if (association.IsCancelled() || association.IsForgotten()) {
            association.EndIncoming(false);
            return true;
        }
        const auto isFromIt = [&](const epoll_event& event) { return event.data.fd == association.GetSocket(); };
        if (std::ranges::none_of(speaking, isFromIt) || !association.WaitForData(0ms))
            return false;
        epoll_ctl(descriptor, EPOLL_CTL_DEL, association.GetSocket(), nullptr);
        ready.push_back(std::move(guest));
        return true;
    });
    return ready;
}
