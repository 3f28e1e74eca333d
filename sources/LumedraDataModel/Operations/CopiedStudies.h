#pragma once

#include "LumedraDataModel/Operations/DiskNote.h"
#include "LumedraDataModel/Operations/OwnedStudy.h"
#include "LumedraDataModel/Operations/WholeStudies.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <map>
#include <string>
#include <vector>

class DMDicomTreeElement;
class DMPACSProfile;

// What is known before a copy, as far as the archives tell.
struct BeforeCopy {
    bool hasStudies = false;       // the destination has some of them
    bool hasOtherPatients = false; // for some of these
    StudiesOfImages images;        // that it has, also in other studies
};

// What a copy takes to another archive, as it was in the beginning: by the end the work list may show something else.
// A copy that is cut off leaves half a study, which looks whole, so it stays noted on disk until the user has heard how
// it ended.
class CopiedStudies {
public:
    // Asks the source whose they are. Throws when the user does not wait for that.
    CopiedStudies(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile,
                  const DMArchiveLocation& destination, BeforeCopy known);

    std::string Describe() const; // a line for each
    // Why the destination may not have them as the source has them now. Mostly empty.
    std::string DescribeDifferences() const;
    void OnEndTold() const { note.Done(); }

private:
    std::vector<OwnedStudy> FindIn(const DMArchiveLocation& archive) const; // none when it does not tell
    std::string DescribeNewPatients(const std::vector<OwnedStudy>& present) const;
    std::string DescribeWhatWasKept(const std::vector<OwnedStudy>& here, const std::vector<OwnedStudy>& there) const;
    bool MayHaveReplaced(const StudiesOfImages& present) const; // what the destination had before
    std::string DescribeMissingImages(const StudiesOfImages& present) const;
    std::string DescribeOtherOwners(const StudiesOfImages& present) const;
    std::string DescribeLaterImages() const;

    const DMArchiveLocation source, destination;
    const std::map<std::string, std::string> studies; // for people, by their UIDs
    const StudiesOfImages images;
    const WholeStudies wholeStudies;
    const std::vector<OwnedStudy> before; // in the source
    const BeforeCopy known;
    const DiskNote note;
};

// Those that earlier sessions have not ended, once.
void TellUnfinishedCopies();
