#pragma once

#include "DicomDataModel/Tasks/DMDicomMessenger.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "StudyDataModel/Searches/DMQueryProfile.h"

class DMDataset;
class DMDicomTreeElement;

// The way to the archives: posts a workflow to the task pools, or runs it at once where the caller needs the answer.
// For the user-interface thread. Elements may be deleted at any time afterwards: moves and deletions go on, all other
// operations then end without a result.
class DMPACSWorkflowProxy {
public:
    using Observer = std::shared_ptr<DMDicomObserver>;

    // These return at once. They throw when observer or archive location are missing. Each is one more pending request
    // of the observer. Once that is cancelled, its requests touch no element and report nothing.
    static void Query(DMDicomTreeElement& element, Observer observer, DMQueryProfile profile); // an image: loads it
    static void Set(DMDicomTreeElement& element, std::uint32_t tag, const std::string& value, Observer observer,
                    DMQueryProfile profile, DMMessengerSet::Merge merge = {});
    static void Move(DMDicomTreeElement& element, DMQueryProfile profile, const std::string& destinationAeTitle,
                     Observer observer);
    static void Store(DMDicomTreeElement& element, bool releaseAfterwards, Observer observer, DMQueryProfile profile);
    static void Delete(DMDicomTreeElement& element, Observer observer, DMQueryProfile profile);
    static void FlatQuery(DMDicomTreeElement& element, Observer observer, std::vector<std::uint32_t> returnKeys,
                          DMQueryProfile profile);

    // These return with the archive's status. See DMModifyWorkflow.
    static std::uint16_t Modify(std::uint16_t type, DMDataset* request, std::string& transactionUid,
                                const DMArchiveLocation& location, std::unique_ptr<DMDataset>& response);
    static std::uint16_t ModifyProgress(const std::string& transactionUid, const DMArchiveLocation& location,
                                        std::unique_ptr<DMDataset>& response);

    // Images of these modalities are few and large: they are loaded one after the other.
    static bool IsSingleThreadModality(const DMDicomTreeElement& image);

private:
    static DicomPostType ChoosePool(const DMDicomTreeElement& element, const DMArchiveLocation* location);
};
