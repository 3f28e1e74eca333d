#pragma once

#include <dcmtk/dcmdata/dcxfer.h>
#include <dcmtk/ofstd/ofcond.h>

#include <string>

class DcmDataset;

// Writes a DICOM file with a meta header that names the workstation. A good condition means that all of it is written.
OFCondition WriteDicomFile(DcmDataset& dataset, const std::string& path, E_TransferSyntax transferSyntax);
