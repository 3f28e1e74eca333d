#pragma once

#include "DicomDataModel/Storage/DicomGuest.h"

#include <mutex>

// Guests that have nothing to say at the moment, or not all of it. None of them takes a thread.
class DicomWaitingRoom {
public:
    DicomWaitingRoom();
    ~DicomWaitingRoom(); // ends those that are left
    DicomWaitingRoom(const DicomWaitingRoom&) = delete;
    DicomWaitingRoom& operator=(const DicomWaitingRoom&) = delete;

    void Add(DicomGuest guest);          // from any thread
    std::vector<DicomGuest> TakeReady(); // those that have spoken or gone; ends those that are cancelled or forgotten

    int GetDescriptor() const { return descriptor; } // can be polled: readable as soon as a peer speaks

private:
    const int descriptor;
    std::mutex lock;
    std::vector<DicomGuest> guests;
};
