#pragma once

#include "DicomDataModel/Requests/DMDicomCommand.h"

class DicomDirectory;

// Answers queries from the directory of a medium. Studies are searched by whatever it tells of them; series and images
// are those of one study or series.
class DMDicomDirFind : public DMDicomCommand {
public:
    using DMDicomCommand::DMDicomCommand;

    Datasets Query(DMDataset& request) override;

private:
    Datasets Search(const DMDataset& request);
    static Datasets FindRecords(int level, const DMDataset& request, const DicomDirectory& directory);
};
