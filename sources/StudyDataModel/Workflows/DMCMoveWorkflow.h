#pragma once

#include "StudyDataModel/Workflows/DMPACSWorkflow.h"
#include "StudyDataModel/Workflows/ImageIdentifiers.h"

// Has the archive send an image to another one, or to the workstation itself. Takes a DMMessengerCMove.
class DMCMoveWorkflow : public DMPACSWorkflow {
public:
    DMCMoveWorkflow(DMQueryProfile profile, const DMDicomTreeElement& element); // throws when that is no image

    // For archives that do not hand out images on request: has the image sent to our storage service. The facade needs
    // a connection to move images. Throws what the user may do about it when nothing comes.
    static std::unique_ptr<DMDataset> RetrieveImage(DMDicomCommandFacade& facade, const ImageIdentifiers& image,
                                                    const DMArchiveLocation& archive, const std::stop_token& stop);

private:
    void DoWork(DMDicomMessenger& messenger) override;
    bool NeedsElement() const override { return false; }

    // False when the archive has sent nothing.
    static bool MoveImage(DMDicomCommandFacade& facade, const ImageIdentifiers& image,
                          const std::string& destinationAeTitle);

    const ImageIdentifiers image;
};
