#pragma once

#include "LumedraDataModel/Operations/DiskNote.h"

#include <map>
#include <string>
#include <vector>

class DMArchiveLocation;
class DMDicomTreeElement;

// What a copy takes to another archive, as it was in the beginning: by the end the work list may show something else.
// A copy that is cut off leaves half a study, which looks whole, so it stays noted on disk until the user has heard how
// it ended.
class CopiedStudies {
public:
    CopiedStudies(const std::vector<DMDicomTreeElement*>& images, const DMArchiveLocation& source,
                  const std::string& destination);

    std::string Describe() const; // a line for each
    void OnEndTold() const { note.Done(); }

private:
    const std::map<std::string, std::string> studies; // for people, by their UIDs
    const DiskNote note;
};

// Those that earlier sessions have not ended, once.
void TellUnfinishedCopies();
