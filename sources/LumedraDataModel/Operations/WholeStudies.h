#pragma once

#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Workflows/StudyNews.h"

#include <map>
#include <string>
#include <vector>

class DMDicomTreeElement;
class DMPACSProfile;

// Studies that leave this workstation whole, as they are listed when that begins. Scanners may still be sending them.
class WholeStudies {
public:
    WholeStudies() = default;
    WholeStudies(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile) { Add(images, profile); }

    // Notes the studies of these images in which the user has chosen everything, and anew what is noted already.
    void Add(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile);
    void Add(const DMDicomTreeElement& study, const DMPACSProfile& profile);
    bool Has(const std::string& uid) const { return studies.contains(uid); }
    void Remove(const std::string& uid) { studies.erase(uid); }
    void Clear() { studies.clear(); }

    // "60 images of Doe, John (4711), study of 24-12-2026": what their archives have got since, a line for each
    // study. Empty also when they do not tell. Throws when the user does not wait for it.
    std::string DescribeLaterImages() const;

private:
    struct Study {
        std::string description;
        ListedStudy listed;
        DMArchiveLocation archive;
    };
    std::map<std::string, Study> studies; // by their UIDs
};
