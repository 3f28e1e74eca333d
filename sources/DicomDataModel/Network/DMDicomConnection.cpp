#include "DicomDataModel/Network/DMDicomConnection.h"

using namespace std::chrono_literals;

namespace {

// Archives serve only so many connections at once. Images are loaded one right after the other or not at all for a
// while; queries come at any moment.
constexpr std::chrono::milliseconds GetMaximalIdleTime(DicomService service) {
    return service == DicomService::Move ? 500ms : 270s;
}

} // namespace

DMDicomConnection::DMDicomConnection(std::string address, DicomService service, std::string aeTitle,
                                     DicomConnectionType type, int imageQuality)
    : address(std::move(address)),
      aeTitle(std::move(aeTitle)),
      type(type),
      service(service),
      imageQuality(imageQuality),
      lastUse(Clock::now()) {}

void DMDicomConnection::Reconnect() {
    Close();
    try {
        Connect();
    } catch (...) {
        ChangeState(State::InUse, State::Closed);
        throw;
    }
}

void DMDicomConnection::Release() {
    Close();
    ChangeState(State::InUse, State::Closed);
}

bool DMDicomConnection::BeginUse() {
    State current = state;
    while (current != State::Cancelled && !state.compare_exchange_weak(current, State::InUse)) {
    }
    return current != State::Cancelled;
}

void DMDicomConnection::SetIdle() {
    Touch();
    ChangeState(State::InUse, State::Idle);
}

void DMDicomConnection::Touch() {
    lastUse = Clock::now();
}

bool DMDicomConnection::IsForgotten(Clock::time_point now) const {
    return now - lastUse.load() > GetMaximalIdleTime(service);
}

bool DMDicomConnection::IsExpired(Clock::time_point now) const {
    switch (state) {
    case State::Closed:
        return true;
    case State::InUse:
        return false;
    default:
        return IsForgotten(now);
    }
}
