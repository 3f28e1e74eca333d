#pragma once

#include "archive/Archive.h"

#include <dcmtk/dcmnet/dimse.h>

namespace archive {

// Whoever asked for the objects, and with which message.
struct MoveOriginator {
    std::string title;
    Uint16 messageId = 0;
};

// Sends stored objects to a peer, on one association of its own.
class ObjectSender {
public:
    ObjectSender(Archive& sending, std::string peerTitle, const std::vector<ObjectPointer>& objects);
    ~ObjectSender();
    ObjectSender(const ObjectSender&) = delete;
    ObjectSender& operator=(const ObjectSender&) = delete;

    // The status that the peer answered; a failure of the archive's own when the object did not get there.
    Uint16 Send(const StoredObject& object, const MoveOriginator& originator = {});

private:
    T_ASC_PresentationContextID FindContext(const std::string& sopClass, E_TransferSyntax stored) const;

    Archive& archive;
    const std::string title;
    T_ASC_Association* association = nullptr; // none when the peer cannot be reached
};

} // namespace archive
