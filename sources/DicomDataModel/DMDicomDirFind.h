#pragma once

#include "DicomDataModel/DMDicomCommand.h"

class DicomDirectory;

// Answers queries from the directory of a medium. Only one key selects: the Patient ID of studies, the study of series,
// the series of images. All other criteria are left to the caller.
class DMDicomDirFind : public DMDicomCommand {
public:
    using DMDicomCommand::DMDicomCommand;

    Datasets Query(DMDataset& request) override;

private:
    Datasets Search(const DMDataset& request);
    static Datasets FindRecords(int level, const DMDataset& request, const DicomDirectory& directory);
};
