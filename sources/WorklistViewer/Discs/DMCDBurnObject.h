#pragma once

#include "Disctor/DiscSession.h"

#include <optional>
#include <string>

class DMLumedraDoc;
class DMPACSProfile;
class DMWorkList;

// Copies images to a CD for other hospitals, with a viewer if the user wants it. The images of several commands can go
// on one disc. Each command fills a disc of its own, which takes the place of the one that waits when all is on it.
// Whatever ends it before leaves that as it was.
class DMCDBurnObject {
public:
    explicit DMCDBurnObject(DMLumedraDoc& document) : document(document) {}
    virtual ~DMCDBurnObject() = default;

    // Takes what is chosen there, as its archive has it by now. Returns when the images are on the disc, or wait for
    // more of them. The user sees how far it has come, and may cancel it.
    void CopyToCD(const DMWorkList& workList, const DMPACSProfile& profile);

private:
    bool ChooseDisc(const std::string& patient, std::optional<DiscSession>& chosen) const;

    DMLumedraDoc& document;
    std::optional<DiscSession> disc; // waits, and gets more images of its patients unasked
    int changesBefore = 0;           // by quality control, when it was filled
};
