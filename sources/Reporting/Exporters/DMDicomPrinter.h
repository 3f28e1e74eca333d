#pragma once

#include "LumedraInfrastructure/Errors/DMErrorCode.h"
#include "Reporting/Exporters/DMPrinter.h"

#include <vector>

// Leaves print jobs in the folder of a DICOM print spooler, which runs outside of this system. A job is a text file
// that names film, printer and picture, and the picture beside it. While it is being made its name ends in JXX; the
// spooler takes it as soon as it ends in JOB.
class DMDicomPrinter : public DMPrinter {
public:
    using DMPrinter::DMPrinter;

    void StartJob() override;
    void EndJob() override;
    void AbortJob() override; // nothing remains of it

private:
    void WriteRaster(const QImage& page) override;
    void Append(const std::string& lines, const DMErrorCode& failure);
    std::string DescribeJob() const;

    std::filesystem::path jobFile;
    std::vector<std::filesystem::path> pictures; // of the job
};
