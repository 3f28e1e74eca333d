#pragma once

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dctk.h>

#include <map>
#include <string>
#include <unordered_map>
#include <vector>

namespace archive {

// The attributes of an object, a query or a work-list entry as plain text: in UTF-8, without padding, several values
// parted by backslashes. Binary values are left out.
struct Record {
    struct Hash {
        std::size_t operator()(const DcmTagKey& tag) const { return tag.hash(); }
    };
    std::unordered_map<DcmTagKey, std::string, Hash> values;
    std::map<DcmTagKey, std::vector<Record>> sequences;

    const std::string& Value(const DcmTagKey& tag) const; // empty when absent
};

// The data set's text is converted to UTF-8 on the way. Its own character set stays in the record, so that answers can
// be given in it.
Record ReadRecord(DcmDataset& data);

void WriteRecord(const Record& record, DcmItem& item);

// A data set for the network: text in the record's character set, private groups reserved.
std::unique_ptr<DcmDataset> MakeDataset(const Record& record);

} // namespace archive
