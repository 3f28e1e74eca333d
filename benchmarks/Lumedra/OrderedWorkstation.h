#pragma once

#include "RunProgram.h"

#include <filesystem>
#include <optional>

// The whole program as a process of its own, with a home of its own. Somebody in it does what he is told. This process
// must not have threads when it starts one.
class OrderedWorkstation {
public:
    OrderedWorkstation(int number, ArchiveAddress archive);
    ~OrderedWorkstation();
    OrderedWorkstation(const OrderedWorkstation&) = delete;
    OrderedWorkstation& operator=(const OrderedWorkstation&) = delete;

    void Start();
    void Kill();

    // One at a time. UID is an image in its work list, which may be older than what the archive holds:
    //   look                       asks the archive for all it has
    //   draw UID TEXT, erase UID TEXT, calibrate UID MILLIMETRES, diagnose UID
    //   name UID NAME, number UID PATIENT-ID         correct the patient
    //   move-image UID PATIENT-ID NAME, move-study UID PATIENT-ID NAME         to a new patient
    //   join-image UID PATIENT-ID                                              to one whom the archive has
    //   delete-image UID, delete-study UID
    //   rest                       waits until the archive has got everything
    //   leave                      ends the program
    void Order(const std::string& order);

    // What it says next, if it has said something:
    //   ready                      it can be given orders
    //   told TEXT                  a message to the user
    //   begins PATIENT-ID UID...   quality control is going to change these
    //   done, refused, unseen      the order has been carried out, it has not, there is no such image in the work list
    //   ended STATUS               the program, with its exit status, or the negative signal
    std::optional<std::string> Listen();
    std::string GetOutput() const; // of the program, since the first start

private:
    const int number;
    const ArchiveAddress archive;
    const std::filesystem::path home;
    int process = 0;
    int socket = -1;
    std::string heard;
};
