#include "Integration/Volumes/AwaitReceiver.h"

#include "DicomDataModel/Network/DMDicomAssociation.h"
#include "DicomDataModel/Requests/DMDicomCEcho.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Windows/UserInterfaceThread.h"

#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr auto startTime = 20s;
constexpr auto pause = 100ms; // between two tries

void Echo(DMDicomAssociation& association) {
    try {
        DMDicomCEcho(association, DicomCommandKind::Echo).Echo();
    } catch (const DMException&) {
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "Vexlume did not reply within 30 seconds\nstopping transfer of images");
    }
}

void Await(const DMArchiveLocation& receiver, const std::stop_token& stop) {
    const auto end = std::chrono::steady_clock::now() + startTime;
    for (;; std::this_thread::sleep_for(pause)) {
        DMDicomAssociation association(receiver.GetConnectionString(), DicomService::Echo, receiver.GetAETitle(),
                                       DicomConnectionType::Archive, 0);
        const std::stop_callback canceller(stop, [&] { association.Cancel(); });
        try {
            association.Connect();
        } catch (const DMException& exception) {
            if (stop.stop_requested() || std::chrono::steady_clock::now() > end)
                throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                                  "No association could be established with the 3D-viewer.\n" +
                                      exception.GetDescription());
            continue;
        }
        return Echo(association);
    }
}

} // namespace

void AwaitReceiver::Post(const DMArchiveLocation& receiver, const Observer& observer) {
    DMDicomTasking::Instance().PostRequest(
        DicomPostType::Receivers,
        std::make_unique<DMMethodRequest>(std::make_unique<AwaitReceiver>(receiver, observer),
                                          std::make_unique<DMDicomMessenger>(nullptr, observer)));
}

void AwaitReceiver::Execute(DMDicomMessenger& messenger) {
    const std::stop_token& stop = messenger.GetStopToken();
    try {
        Await(receiver, stop);
    } catch (const DMException& exception) {
        platform::RunOnUserInterfaceThread(
            [&] {
                if (stop.stop_requested())
                    return;
                observer->OnError(exception, nullptr);
                observer->Cancel();
            },
            stop);
    }
}
