#pragma once

#include <atomic>
#include <chrono>
#include <string>

enum class DicomConnectionType : int {
    DicomDir = 0, // a disc or folder with a DICOMDIR
    Archive = 1,
    Worklist = 2, // a provider of modality work lists
};

// What a connection was opened for. DMDicomAssociation.cpp has the class that is proposed for each.
enum class DicomService : int {
    PrivateQuery = 0,
    Query = 1,
    GetImage = 2,
    Action = 3,
    DicomDir = 4,
    StoreKeyObject = 5,
    Move = 6,
    Incoming = 7,
    WorklistQuery = 8,
    SetImageAttributes = 9,
    Store = 10, // of the SOP class that Connect is given
    Modify = 11,
    ActionWithParameters = 12,
    Echo = 13,
};

// A link to a place that answers DICOM operations. One thread at a time uses it; only Cancel may come from others.
class DMDicomConnection {
public:
    enum class State {
        Created,
        Idle,      // in the pool, free for the next request
        InUse,     // also while it is being opened
        Closed,    // of no more use
        Cancelled, // stays so; what runs on it fails
    };
    using Clock = std::chrono::steady_clock;

    // The address is host:port, or the folder of a medium.
    DMDicomConnection(std::string address, DicomService service, std::string aeTitle, DicomConnectionType type,
                      int imageQuality);
    virtual ~DMDicomConnection() = default;
    DMDicomConnection(const DMDicomConnection&) = delete;
    DMDicomConnection& operator=(const DMDicomConnection&) = delete;

    virtual void Connect(const std::string& sopClassUid = {}) = 0; // throws when there is no such peer or service
    virtual void Reconnect();                                      // for the same service
    virtual void Cancel() = 0;                                     // from any thread, and without waiting
    virtual void Close() {}
    // An exchange has failed half-way: whatever the peer still sends must not be taken for the next answer.
    virtual void Fail() {}
    void Release(); // as Close, after which this connection is of no more use

    // Takes an idle connection into use when it was opened for the same purpose.
    virtual bool TryReuse(const std::string& address, DicomService service, const std::string& aeTitle,
                          DicomConnectionType type, int imageQuality, const std::string& sopClassUid) = 0;
    virtual void SetIdle(); // a connection in use is free again; any other stays as it is
    virtual void Touch();
    Clock::time_point GetLastUse() const { return lastUse; }
    bool IsForgotten(Clock::time_point now = Clock::now()) const;       // not used for a long time
    virtual bool IsExpired(Clock::time_point now = Clock::now()) const; // never while it is in use

    const std::string& GetAddress() const { return address; }
    const std::string& GetAeTitle() const { return aeTitle; }
    DicomConnectionType GetConnectionType() const { return type; }
    virtual DicomService GetServiceCode() const { return service; }
    // Of an archive: 0 as stored, for a local network; 1 compressed without loss; 2 for review.
    virtual int GetImageQuality() const { return imageQuality; }
    State GetState() const { return state; }
    bool IsCancelled() const { return state == State::Cancelled; }

protected:
    // False when the connection is cancelled, which nothing undoes.
    bool BeginUse();
    // Leaves the state alone and answers false when it is not `from`.
    bool ChangeState(State from, State to) { return state.compare_exchange_strong(from, to); }

    std::atomic<State> state = State::Created;

private:
    const std::string address;
    const std::string aeTitle;
    const DicomConnectionType type;
    const DicomService service;
    const int imageQuality;
    std::atomic<Clock::time_point> lastUse;
};
