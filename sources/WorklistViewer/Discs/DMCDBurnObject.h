#pragma once

#include "Disctor/DiscSession.h"

#include <optional>
#include <string>

class DMLumedraDoc;
class DMPACSProfile;
class DMWorkList;

// Copies images to a CD for other hospitals, with a viewer if the user wants it. The images of several commands can go
// on one disc. Whatever ends a command early leaves the disc that waits as it was before.
class DMCDBurnObject {
public:
    explicit DMCDBurnObject(DMLumedraDoc& document) : document(document) {}
    virtual ~DMCDBurnObject() = default;

    // Takes what is chosen there, as its archive has it by now. Returns when the images are on the disc, or wait for
    // more of them. The user sees how far it has come, and may cancel it.
    void CopyToCD(const DMWorkList& workList, const DMPACSProfile& profile);

private:
    bool ProvideDisc(const std::string& patient);
    bool BeginDisc();
    bool WriteFullDisc(const std::string& doubts);
    void RemoveDisc();

    DMLumedraDoc& document;
    std::optional<DiscSession> disc; // waits for more images
};
