#pragma once

#include "DicomDataModel/Requests/DMDicomAssociationCommand.h"

// The private requests of the archive: gets an image, changes attributes, deletes, logs in.
class DMDicomNAction : public DMDicomAssociationCommand {
public:
    using DMDicomAssociationCommand::DMDicomAssociationCommand;

    // An image comes with native pixel data, however it was sent. Throws IMAGE_OFFLINE when the archive knows it but
    // has not got it at hand.
    std::unique_ptr<DMDataset> NAction(const std::string& sopInstanceUid, DMDataset* request) override;

private:
    std::unique_ptr<DMDataset> Exchange(const std::string& sopInstanceUid, DMDataset* request);
    void SendRequest(const std::string& sopInstanceUid, DMDataset* request);
};
