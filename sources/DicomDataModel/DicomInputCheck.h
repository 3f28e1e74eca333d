#pragma once

#include <dcmtk/dcmdata/dcxfer.h>
#include <dcmtk/ofstd/ofcond.h>

#include <cstddef>
#include <span>
#include <string>

class DcmInputStream;

// Looks through DICOM data from outside before the toolkit builds it. The toolkit follows nested sequences by recursion
// without a limit and allocates what an element claims to hold, so data made for it would end the program. A bad
// condition says what is wrong; a good one, that the toolkit can read the data safely, though it may still refuse it.
class DicomInputCheck {
public:
    static OFCondition CheckFile(const std::string& path);
    // A data set as it arrives on an association, without meta header.
    static OFCondition CheckDataset(std::span<const std::byte> data, E_TransferSyntax transferSyntax);
};
