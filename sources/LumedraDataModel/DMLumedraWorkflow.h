#pragma once

#include "LumedraDataModel/DMLumedraDocObserver.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class DMArchiveLocation;
class DMDataset;
class DMDicomAttributesContainer;
class DMImage;
class DMPACSProfile;
class DMQueryProfile;
class DMSearchFilter;

// Rights that an archive gives to its users.
enum class QualityControlPolicy : int { ModifyImages = 0, DeleteImages = 1, Expert = 2 };
enum class PolicyAnswer : int { Refused = 0, Granted = 1, NotAnswered = 2 };

// How the user interface starts archive operations. Made for one call, with the observer that is to hear of it; what it
// has queued goes on without it. All of this is for the user-interface thread.
//
// A DICOMDIR medium can only be read, a work-list server only be asked flatly: what the location of a profile does not
// allow is refused with a message to the user, and nothing is done.
class DMLumedraWorkflow {
public:
    using Elements = std::vector<DMDicomTreeElement*>;

    explicit DMLumedraWorkflow(std::shared_ptr<DMLumedraDocObserver> observer);

    // These are queued. The observer hears of each result.
    void QueryElement(DMDicomTreeElement& element, const DMPACSProfile& profile);
    void FlatQuery(DMDicomTreeElement& element, const std::vector<std::uint32_t>& returnKeys,
                   const DMArchiveLocation& location, const DMSearchFilter* filter); // results become children
    void LoadImages(const Elements& images, const DMPACSProfile& profile);
    bool CopyTo(const Elements& images, const DMPACSProfile& profile, const std::string& destinationAeTitle);
    void DeleteImages(const Elements& images, const DMPACSProfile& profile, bool postResults);
    void StoreImage(DMImage& image, const DMArchiveLocation& location, bool releaseAfterwards);
    void StoreLoadedImage(DMImage* image, const DMArchiveLocation& location, bool releaseAfterwards);
    void StoreImageAndRelease(const DMArchiveLocation& location, DMImage* image);

    // Cancels everything that runs, whoever has started it. No result comes after this.
    void CancelRunningOperations();

    // These return when it is done.
    std::vector<DMImage*> LoadImagesAndWait(const Elements& images, const DMPACSProfile& profile);
    void SetAttributes(DMDicomTreeElement& element, std::uint32_t tag, const std::string& value,
                       const DMPACSProfile& profile);
    static void StoreDataset(DMDataset& dataset, const DMArchiveLocation& location, const std::string& sopClassUid,
                             bool releaseAfterwards); // throws when the archive does not keep it
    static bool CopyImagesToDirectory(const Elements& images, const std::string& folder); // false: not all are there

    static bool NeedsQuery(const DMDicomTreeElement& element); // before its children can be shown
    static bool IsOperationAllowed(const DMPACSProfile& profile, OperationType type, int level);

    // Quality control, at once but for QCDeleteImage, which is queued. Changes are answered with a status and a text:
    // the UID of the archive's transaction, or what was done without one. Both 0 and the archive's own codes are good.
    static bool Authenticate(const std::string& userName, const std::string& password,
                             const DMArchiveLocation& location);
    static PolicyAnswer GetQualityControlPolicy(QualityControlPolicy policy, const DMArchiveLocation& location);
    static bool IsExpertUser(const DMArchiveLocation& location);

    // The attributes name the study or the images (all UIDs in one value) and hold the new values.
    static int ModifyStudy(const DMDicomAttributesContainer& attributes, const DMArchiveLocation& location,
                           std::string& response);
    static int ModifyImages(const DMDicomAttributesContainer& attributes, const DMArchiveLocation& location,
                            std::string& response);
    // Into the study that the attributes name, or into a new one, whose UID is answered.
    static int MoveImages(const DMDicomAttributesContainer& attributes, const DMArchiveLocation& location,
                          std::string& response, std::string& studyInstanceUid);
    static void CheckSOPInstanceUIDs(const DMDicomAttributesContainer& attributes); // throws unless they name images
    int QCDeleteImage(DMDicomTreeElement& image, const DMArchiveLocation& location, std::string& response);
    static int QCStoreImage(DMImage& image, const DMArchiveLocation& location, std::string& response);

    // How far a transaction is. The response must be null before.
    static int CallSynchronous(const std::string& transactionUid, const DMArchiveLocation& location,
                               std::unique_ptr<DMDataset>& response);

private:
    void StartOperation(OperationType type);

    const std::shared_ptr<DMLumedraDocObserver> observer;
};
