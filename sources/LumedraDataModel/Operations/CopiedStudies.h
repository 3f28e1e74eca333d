#pragma once

#include "LumedraDataModel/Operations/DiskNote.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <map>
#include <set>
#include <string>
#include <vector>

class DMDicomTreeElement;

// What a copy takes to another archive, as it was in the beginning: by the end the work list may show something else.
// A copy that is cut off leaves half a study, which looks whole, so it stays noted on disk until the user has heard how
// it ended.
class CopiedStudies {
public:
    // Asks the source whose they are. Throws when the user does not wait for that.
    CopiedStudies(const std::vector<DMDicomTreeElement*>& images, const DMArchiveLocation& source,
                  const std::string& destination);

    std::string Describe() const; // a line for each
    // Whom others have corrected since: the destination may have him twice, with the former and the new data. Mostly
    // empty.
    std::string DescribeCorrections() const;
    void OnEndTold() const { note.Done(); }

private:
    using Patients = std::map<std::string, std::set<std::string>>; // by the UIDs of their studies
    Patients FindPatients() const;

    const DMArchiveLocation source;
    const std::string destination;
    const std::map<std::string, std::string> studies; // for people, by their UIDs
    const Patients patients;
    const DiskNote note;
};

// Those that earlier sessions have not ended, once.
void TellUnfinishedCopies();
