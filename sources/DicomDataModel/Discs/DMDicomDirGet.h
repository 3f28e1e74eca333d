#pragma once

#include "DicomDataModel/Requests/DMDicomCommand.h"

class DMDicomDirFile;

// Reads images from a medium.
class DMDicomDirGet : public DMDicomCommand {
public:
    using DMDicomCommand::DMDicomCommand;

    // The request may name the patient, study and series. Null when the medium does not hold the image. Throws
    // DICOMDIR_MOVED when another medium has taken its place.
    std::unique_ptr<DMDataset> NAction(const std::string& sopInstanceUid, DMDataset* request) override;
};
