#pragma once

#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class DMArchiveLocation;
class DMDataset;
class DMDicomAttributesContainer;
class DMImage;
class DMPACSProfile;
class DMSearchFilter;

// Rights that an archive gives to its users.
enum class QualityControlPolicy : int { ModifyImages = 0, DeleteImages = 1, Expert = 2 };
enum class PolicyAnswer : int { Refused = 0, Granted = 1, NotAnswered = 2 };

// How the user interface starts archive operations. Made for one call, with the observer that becomes this operation;
// what it has queued goes on without it. All of this is for the user-interface thread. To change attributes in the
// archive is the AttributeWriter's work.
//
// A DICOMDIR medium can only be read, and a work-list server only be asked by FlatQuery: what the location of a profile
// does not allow is refused, with a message to the user where that may surprise, and nothing is done.
class DMLumedraWorkflow {
public:
    using Elements = std::vector<DMDicomTreeElement*>;

    explicit DMLumedraWorkflow(std::shared_ptr<DMLumedraDocObserver> observer) : observer(std::move(observer)) {}

    // These are queued; the observer hears of each result.
    void QueryElement(DMDicomTreeElement& element, const DMPACSProfile& profile);
    void FlatQuery(DMDicomTreeElement& element, const std::vector<std::uint32_t>& returnKeys,
                   const DMArchiveLocation& location, const DMSearchFilter* filter); // the answers become its children
    void LoadImages(const Elements& images, const DMPACSProfile& profile);
    bool CopyTo(const Elements& images, const DMPACSProfile& profile, const DMArchiveLocation& destination);
    void DeleteImages(const Elements& images, const DMPACSProfile& profile, bool postResults);
    // For these the caller starts the operation at the observer.
    void StoreImage(DMImage& image, const DMArchiveLocation& location, bool releaseAfterwards);
    void StoreLoadedImage(DMImage& image, const DMArchiveLocation& location, bool releaseAfterwards);
    void StoreImageAndRelease(const DMArchiveLocation& location, DMImage& image);

    // These return when all is done. The user sees what he waits for, and may cancel it.
    std::vector<DMImage*> LoadImagesAndWait(const Elements& images, const DMPACSProfile& profile);
    static void StoreDataset(DMDataset& dataset, const DMArchiveLocation& location, const std::string& sopClassUid,
                             bool releaseAfterwards); // throws unless the archive keeps it
    // False when the first one fails, which the user has been told. Throws when he gives it up. The files are numbered:
    // a UID comes from outside, and may hold anything.
    static bool CopyImagesToDirectory(const Elements& images, const std::string& folder);
    static std::string GetFileName(std::size_t index) { return std::to_string(index + 1) + ".dcm"; }

    static bool NeedsQuery(const DMDicomTreeElement& element); // before its children are known
    static bool IsOperationAllowed(const DMPACSProfile& profile, OperationType type, int level);

    // Quality control. All but the deletion is done when these return, and they throw when the user has not waited for
    // it. Changes answer the archive's status and tell in the response which transaction of the archive makes them, or
    // one of these where none does.
    static constexpr auto changedPatientResponse = "QC-ResponseID: Changed only patient demographics";
    static constexpr auto deletedImageResponse = "QC-ResponseID: Delete image";
    static constexpr auto storedImageResponse = "QC-ResponseID: Store Image";

    // Throws when the archive has not decided, else false means that it has refused.
    static bool Authenticate(const std::string& userName, const std::string& password,
                             const DMArchiveLocation& location);
    static PolicyAnswer GetQualityControlPolicy(QualityControlPolicy policy, const DMArchiveLocation& location);
    static bool IsExpertUser(const DMArchiveLocation& location);

    // The attributes name the study, or all images in one value, and hold what is to be new.
    static int ModifyStudy(const DMDicomAttributesContainer& attributes, const DMArchiveLocation& location,
                           std::string& response);
    static int ModifyImages(const DMDicomAttributesContainer& attributes, const DMArchiveLocation& location,
                            std::string& response);
    // Into the study that the attributes name, else into a new one. The study's UID is only set when the archive tells
    // it.
    static int MoveImages(const DMDicomAttributesContainer& attributes, const DMArchiveLocation& location,
                          std::string& response, std::string& studyInstanceUid);
    int QCDeleteImage(DMDicomTreeElement& image, const DMArchiveLocation& location, std::string& response);
    // A copy of the image with these attributes.
    static int QCStoreImage(const DMImage& image, const DMDicomAttributesContainer& attributes,
                            const DMArchiveLocation& location, std::string& response);

    // How far a transaction is. The answer's data set must be null before.
    static int CallSynchronous(const std::string& transactionUid, const DMArchiveLocation& location,
                               std::unique_ptr<DMDataset>& answer);

private:
    void StartQuery(DMDicomTreeElement& element, const std::function<void()>& post);
    void StartForEach(OperationType type, const std::string& text, const Elements& images,
                      const std::function<void(DMImage&)>& post);

    const std::shared_ptr<DMLumedraDocObserver> observer;
};
