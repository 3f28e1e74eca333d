#pragma once

#include <dcmtk/dcmnet/dcmlayer.h>
#include <dcmtk/dcmnet/dcmtrans.h>

#include <atomic>
#include <chrono>
#include <memory>
#include <vector>

// How an association stays in charge of its socket, which belongs to the toolkit.
struct DicomSocketControl {
    using Clock = std::chrono::steady_clock;

    // Nobody waits for the peer any more, neither to read nor to write. May be set by any thread.
    std::atomic<bool> interrupted = false;

    // The rest is only for the thread that uses the association.

    int socket = -1;
    std::vector<std::byte> received; // before the toolkit got the socket

    // Waits until the socket is ready, at most that long.
    bool WaitFor(short events, Clock::duration limit) const;
    bool HasUnreadData() const; // also when the peer has gone

    // From now on the peer has to send some data in each stretch of time, or counts as gone.
    void ExpectProgress();
    void NoteReceived(std::size_t bytes);

private:
    Clock::time_point progressDue = Clock::time_point::max();
    std::size_t progress = 0; // bytes
};

// What the toolkit's own sockets lack: small messages do not wait for the acknowledgement of the one before, and
// whoever waits for the peer can be told to stop.
class DicomSocket : public DcmTCPConnection {
public:
    DicomSocket(DcmNativeSocketType socket, std::shared_ptr<DicomSocketControl> control);
    ~DicomSocket() override;

    ssize_t read(void* buffer, size_t length) override;
    ssize_t write(void* buffer, size_t length) override;
    OFBool networkDataAvailable(int seconds) override;

private:
    const std::shared_ptr<DicomSocketControl> control;
};

// Makes the toolkit use these sockets for an association.
class DicomSocketLayer : public DcmTransportLayer {
public:
    explicit DicomSocketLayer(std::shared_ptr<DicomSocketControl> control) : control(std::move(control)) {}
    DcmTransportConnection* createConnection(DcmNativeSocketType socket, OFBool) override {
        return new DicomSocket(socket, control);
    }

private:
    const std::shared_ptr<DicomSocketControl> control;
};
