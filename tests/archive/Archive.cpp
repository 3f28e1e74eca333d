#include "archive/Archive.h"

#include <dcmtk/dcmnet/dul.h>

#include <stdexcept>

namespace archive {

Archive::Archive(std::string ownTitle, const std::filesystem::path& folder)
    : title(std::move(ownTitle)), objects(folder / "objects"), transactions(objects) {
    // With a socket from outside the toolkit opens none to listen on. Each accepted connection is given to it instead.
    dcmExternalSocketHandle.set(0);
    dcmDisableGethostbyaddr.set(OFTrue);
    constexpr int seconds = 10; // for the negotiation of an association
    dcmConnectionTimeout.set(seconds);
    if (ASC_initializeNetwork(NET_ACCEPTORREQUESTOR, 0, seconds, &network).bad() ||
        ASC_setTransportLayer(network, &connections, 0).bad())
        throw std::runtime_error("The DICOM network cannot be started.");
}

Archive::~Archive() {
    ASC_dropNetwork(&network);
}

} // namespace archive
