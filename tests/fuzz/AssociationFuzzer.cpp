// Everything that a peer says to the storage service, from its request for an association on.
#include "DicomDataModel/Network/AssociationRequestPdu.h"
#include "DicomDataModel/Network/DMDicomAssociation.h"
#include "DicomDataModel/Network/DicomMessage.h"
#include "DicomDataModel/Storage/DicomListener.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <dcmtk/dcmdata/dcdatset.h>

#include <sys/socket.h>
#include <unistd.h>

namespace {

void Serve(DMDicomAssociation& association, DicomCaller caller) {
    association.Accept(std::move(caller));
    for (;;) {
        DicomMessage message;
        std::unique_ptr<DcmDataset> dataset;
        if (ReceiveMessage(association, std::chrono::milliseconds(0), message).bad() ||
            (message.hasDataset && ReceiveDataset(association, std::chrono::milliseconds(0), dataset).bad()))
            return association.EndIncoming(false);
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto bytes = std::as_bytes(std::span(data, size));
    const std::size_t requestLength = size < pduHeadLength ? 0 : GetPduLength(bytes);
    if (requestLength > size || !IsAssociationRequest(bytes.first(requestLength)))
        return -1; // never gets further than the listener
    const auto request = bytes.first(requestLength), rest = bytes.subspan(requestLength);

    int ends[2];
    socketpair(AF_UNIX, SOCK_STREAM, 0, ends);
    const bool isSent = send(ends[0], rest.data(), rest.size(), MSG_DONTWAIT) == std::ssize(rest);
    shutdown(ends[0], SHUT_WR);
    if (isSent) {
        DMDicomAssociation association("", DicomService::Incoming, "", DicomConnectionType::Archive, 0);
        try {
            Serve(association, {.socket = ends[1], .request = {request.begin(), request.end()}});
        } catch (const DMException&) {
        }
    }
    close(ends[0]);
    return 0;
}
