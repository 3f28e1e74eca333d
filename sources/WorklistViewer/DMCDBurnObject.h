#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "LumedraDataModel/Operations/WholeStudies.h"
#include "Platform/Windows/WeakPointer.h"

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

class DMDataset;
class DMImage;
class DMLumedraDoc;
class DMPACSProfile;
class DMWorkList;
class DiscSession;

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
    using Uids = std::set<std::string>; // of images, each with that of its study
    using Images = std::vector<std::pair<std::string, platform::WeakPointer<DMImage>>>; // with their UIDs
    using Studies = std::map<std::string, std::string>; // that of each image, by its UID, in words

    bool OfferEarlierDiscs(const DMPACSProfile& profile);
    bool IsUpToDate(const DiscSession& disc, const DMWorkList& content, const DMPACSProfile& profile) const;
    bool WantsNoLaterImages() const;
    bool BeginDisc();
    bool AddViewer() const;
    bool AddViewerFiles(const std::string& folder) const;
    bool AddViewerFile(const std::string& folder, const std::string& name) const;
    bool Fill(const std::vector<DMDicomTreeElement*>& images, const Studies& studies, const DMPACSProfile& profile);
    bool AddImages(const Images& images);
    bool BeginStudy(std::uintmax_t size);
    bool ProvideRoom(std::uintmax_t size);
    bool AddImage(const DMDataset& image, const std::string& uid, const std::string& name);
    void EndFilling() const;
    void LeaveDisc(); // for the next command

    DMLumedraDoc& document;
    std::optional<std::int32_t> session; // the disc that waits for more images
    int batches = 0;                     // commands whose images are on it
    Uids copied;                         // what is on it, and on discs that were written before it
    std::string fullDiscs;               // what was written before it for the same commands, a line for each
    Uids missing;                        // what should be on it, too, but could not be had
    WholeStudies wholeStudies;           // of which images are on it
};
