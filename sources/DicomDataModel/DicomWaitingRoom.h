#pragma once

#include <memory>
#include <mutex>
#include <vector>

class DMDicomAssociation;

// Associations whose peers have nothing to say at the moment, however many there are. None of them takes a thread.
class DicomWaitingRoom {
public:
    using Associations = std::vector<std::shared_ptr<DMDicomAssociation>>;

    DicomWaitingRoom();
    ~DicomWaitingRoom(); // ends those that are left
    DicomWaitingRoom(const DicomWaitingRoom&) = delete;
    DicomWaitingRoom& operator=(const DicomWaitingRoom&) = delete;

    void Add(std::shared_ptr<DMDicomAssociation> association); // from any thread
    Associations TakeReady(); // those whose peers speak or have gone, and those that are cancelled or forgotten

    int GetDescriptor() const { return descriptor; } // can be polled: readable as soon as a peer speaks

private:
    const int descriptor;
    std::mutex lock;
    Associations associations;
};
