#include "DicomDataModel/DMDicomConnection.h"

#include "DicomDataModel/DMDicomErrorCode.h"
#include "LumedraInfrastructure/DMException.h"

namespace {

constexpr std::chrono::seconds maximalIdleTime(270);

}

DMDicomConnection::DMDicomConnection(std::string address, DicomService service, std::string aeTitle,
                                     DicomConnectionType type, int imageQuality)
    : address(std::move(address)),
      aeTitle(std::move(aeTitle)),
      type(type),
      service(service),
      imageQuality(imageQuality),
      lastUse(Clock::now()) {}

void DMDicomConnection::Accept() {
    throw DMException(DMBasicErrorCode::GENERIC, "Internal Error : Wrong Method");
}

void DMDicomConnection::EndIncoming(bool) {
    throw DMException(DMDicomErrorCode::ILLEGAL_CALL, "Internal Error: Wrong interface");
}

void DMDicomConnection::Reconnect() {
    Close();
    try {
        Connect();
    } catch (...) {
        ChangeState(State::InUse, State::Closed);
        throw;
    }
}

void DMDicomConnection::SetIdle() {
    ChangeState(State::InUse, State::Idle);
}

void DMDicomConnection::Touch() {
    lastUse = Clock::now();
}

bool DMDicomConnection::IsExpired(Clock::time_point now) const {
    switch (state) {
    case State::Closed:
        return true;
    case State::InUse:
        return false;
    default:
        return now - lastUse.load() > maximalIdleTime;
    }
}
