#pragma once

#include <dcmtk/dcmnet/dcmlayer.h>
#include <dcmtk/dcmnet/dcmtrans.h>

#include <atomic>
#include <chrono>
#include <memory>
#include <vector>

// Takes in what has come of the next packet of the protocol, without waiting for the rest of it.
enum class PduState { Incomplete, Complete, Lost }; // lost: nothing sensible can follow
PduState HearPdu(int socket, std::vector<std::byte>& pdu);

// How an association stays in charge of its socket, which belongs to the toolkit.
struct DicomSocketControl {
    using Clock = std::chrono::steady_clock;

    // The toolkit does not wait for the peer any more, neither to read nor to write. May be set by any thread.
    std::atomic<bool> interrupted = false;

    // The rest is only for the thread that uses the association.

    int socket = -1;
    std::vector<std::byte> received; // which the toolkit has not read yet

    // Waits until the socket is ready, at most that long.
    bool WaitFor(short events, Clock::duration limit) const;
    bool WaitForPdu(Clock::duration limit); // until all of it is there, or the peer has gone
    bool HasUnreadData() const;             // also when the peer has gone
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
