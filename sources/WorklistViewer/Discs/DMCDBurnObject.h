#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "Disctor/DiscSession.h"
#include "LumedraDataModel/Operations/WholeStudies.h"
#include "WorklistViewer/Discs/StoredMarks.h"

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

class DMLumedraDoc;
class DMPACSProfile;
class DiscContent;

// Copies images to a CD for other hospitals, with a viewer if the user wants it. The images of several commands can go
// on one disc. What could not be written is offered again at the next command.
class DMCDBurnObject {
public:
    explicit DMCDBurnObject(DMLumedraDoc& document) : document(document) {}
    virtual ~DMCDBurnObject() = default;

    // Returns when the images are on the disc, or wait for more of them. The user sees how far it has come, and may
    // cancel it.
    void CopyToCD(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile);

private:
    using Uids = std::set<std::string>;                 // of images, each with that of its study
    using Studies = std::map<std::string, std::string>; // that of each image, by its UID, in words
    using ListedValues = std::map<std::string, std::map<std::uint32_t, std::string>>; // of the study and series of each

    bool OfferEarlierDiscs(const DMPACSProfile& profile);
    DMPACSProfile FindSource(const DiscContent& content, const DMDicomTreeElement& study,
                             const DMPACSProfile& profile) const;
    bool IsStillWanted(const DiscContent& content, const WholeStudies& studies);
    bool WriteFullDisc(const DiscContent& content, const DMPACSProfile& profile);
    void TellLaterImages(const WholeStudies& studies) const;
    WholeStudies FindWholeStudies(const DiscContent& content, const DMPACSProfile& profile) const;
    bool WantsNoLaterImages(const WholeStudies& studies, const std::string& otherwise);
    bool BeginDisc();
    bool Fill(const std::vector<DMDicomTreeElement*>& images, const Studies& studies, const StoredMarks& marks,
              const DMPACSProfile& profile);
    static ListedValues GetListedValues(const std::vector<DMDicomTreeElement*>& images);
    void NoteWanted(const ListedValues& images, const Studies& studies, const std::string& archive) const;
    void LeaveDisc(); // for the next command

    DMLumedraDoc& document;
    std::optional<DiscSession> disc; // waits for more images
    Uids copied;                     // by this command, or on discs before it
    WholeStudies wholeStudies;       // of which images are on it
    std::string knownLaterImages;    // in the archive, with which the user wants it all the same
};
