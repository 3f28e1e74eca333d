#pragma once

#include "StudyDataModel/Workflows/ArchiveExperience.h"
#include "StudyDataModel/Workflows/DMPACSWorkflow.h"
#include "StudyDataModel/Workflows/ImageIdentifiers.h"

#include <chrono>

// Fetches the data set of an image, unless the image has it already. Archives that do not hand it out on request send
// it by C-MOVE.
class DMLoadImageWorkflow : public DMPACSWorkflow {
public:
    using DMPACSWorkflow::DMPACSWorkflow;

private:
    void ReadElement(const DMDicomTreeElement& element) override;
    void DoWork(DMDicomMessenger& messenger) override;
    void UpdateElement(DMDicomTreeElement& element) override;
    void MarkAsFailed(DMDicomTreeElement& element, const DMException& reason) override;

    std::unique_ptr<DMDataset> Fetch();
    void CheckOwner(); // throws when the archive has the image elsewhere than the work list
    ArchiveExperience::Owners FindOwners(const std::string& studyUid, const std::string& seriesUid);
    ArchiveExperience::Owners AskForOwners(const std::string& studyUid, const std::string& seriesUid);
    [[noreturn]] void ThrowOffline(); // and tells the user which disk is needed
    bool ConnectToGetImages();
    std::unique_ptr<DMDataset> GetImage();
    std::unique_ptr<DMDataset> MakeRequest() const; // null when the image's UID says it all

    const std::chrono::steady_clock::time_point requested = std::chrono::steady_clock::now();
    bool isLoaded = false;
    ImageIdentifiers image;
    std::string fileName;   // in the archive
    std::string diskNumber; // of an image that is offline
    std::unique_ptr<DMDataset> dataset;
};
