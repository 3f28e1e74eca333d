#pragma once

#include <dcmtk/dcmdata/dcxfer.h>
#include <dcmtk/ofstd/ofcond.h>

#include <string>

class DcmDataset;
class DcmFileFormat;
class ReceivedData;

// The way in for all DICOM data from outside. The toolkit follows nested sequences by recursion without a limit and
// inflates whatever it is given, so that a few kilobytes made for it would end the program. Here such data gives a bad
// condition, as damaged data does. Never let the toolkit read a file or a received data set by itself.

// With or without meta header. Values of more than 4096 bytes stay in the file until they are first used.
OFCondition ReadDicomFile(const std::string& path, DcmFileFormat& file);

// A data set as it arrives on an association, complete and without meta header.
OFCondition ReadDicomDataset(ReceivedData& data, E_TransferSyntax transferSyntax, DcmDataset& dataset);
