#pragma once

#include "DicomDataModel/Tasks/DMMethodRequest.h"

#include <array>
#include <memory>
#include <string>

class DMDicomObserver;
class DMDicomTaskSCP;
class DMTaskPool;

// The pools of threads, by the numbers that requests are posted with. Those with one thread carry out their requests
// one after the other, as they were posted. What the user waits for has a pool of its own, and so has what may take
// long.
enum class DicomPostType : unsigned {
    SingleSCP = 0,   // accepts incoming associations; takes no requests
    MultiSCP = 1,    // five threads that serve incoming associations
    MultiSCU = 2,    // five threads that fetch images
    SingleSCU = 3,   // queries
    LargeImages = 4, // fetches those that come one by one
    Writing = 5,     // images that are copied or deleted
    Attributes = 6,  // five threads that change values, so that an archive that hangs holds up no other
    Medium = 7,      // discs, whose drives may have to start first
    Receivers = 8,   // images for other programs, which may have to start first
};

// All network operations run here, off the user-interface thread.
class DMDicomTasking {
public:
    // While this lives, the next image with this SOP Instance UID that an archive sends goes to the observer's Finish,
    // and so do others until one is of this study, if one is given. Once it is gone the observer is not touched any
    // more.
    class ExpectedImage {
    public:
        ExpectedImage(DMDicomTaskSCP& service, const std::string& sopInstanceUid, DMDicomObserver& observer,
                      const std::string& studyInstanceUid, const std::string& patientId);
        ~ExpectedImage();
        ExpectedImage(const ExpectedImage&) = delete;
        ExpectedImage& operator=(const ExpectedImage&) = delete;

    private:
        DMDicomTaskSCP& service;
        const int registration;
    };

    static DMDicomTasking& Instance(); // made, with its threads, on the first call
    // Cancels everything and waits a limited time for the threads. Does nothing when there is no instance.
    static void DestroyInstance();

    ~DMDicomTasking();
    DMDicomTasking(const DMDicomTasking&) = delete;
    DMDicomTasking& operator=(const DMDicomTasking&) = delete;

    // False when the request was not queued, which destroys it.
    bool PostRequest(DicomPostType type, std::unique_ptr<DMMethodRequest> request);
    [[nodiscard]] ExpectedImage ExpectImage(const std::string& sopInstanceUid, DMDicomObserver& observer,
                                            const std::string& studyInstanceUid = "",
                                            const std::string& patientId = "");

private:
    DMDicomTasking();
    bool Stop(); // false when some thread did not end

    const std::array<std::unique_ptr<DMTaskPool>, 9> pools; // by post type
};
