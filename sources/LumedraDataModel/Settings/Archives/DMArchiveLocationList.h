#pragma once

#include "LumedraDataModel/Settings/DMConfigurationList.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <string>
#include <vector>

class DMPACSProfileManager;

// Where the user looks for studies. One of these locations is the master: the archive that counts as the workstation's
// own. Read-only ones are the same for all users of the machine, and only administrators change them.
class DMArchiveLocationList : public DMConfigurationList<DMArchiveLocation> {
public:
    explicit DMArchiveLocationList(DMPACSProfileManager& profiles) : profiles(profiles) {}

    bool LoadArchiveLocations(); // false when there is none then
    void SaveArchiveLocations();
    // What administrators have changed meanwhile. Those that have gone stay until the program ends: profiles may refer
    // to them.
    void LoadAnew();
    // And saves it. An administrator makes it for all users of the machine, unless it takes the place of settings that
    // were damaged: theirs are in order.
    void CreateDefaultArchiveLocation(bool afterDamage);
    // Who has started the program before an administrator had set it up has a built-in archive of his own, which nobody
    // has set up. It gives way to the machine's, also in his profiles. Whether it did; both are to be saved then.
    bool ReplaceBuiltInArchive();

    DMArchiveLocation* GetMasterArchiveLocation(); // null when there are no locations
    void SetMasterArchiveLocation(DMArchiveLocation* location);
    bool EnsureSingleMasterArchiveLocation(); // the first master counts, else the first archive; false without any
    // On which the commands that change images act: the one of the selected profile or, when that is a medium, the
    // master. When there is none, Find answers null and Get throws.
    DMArchiveLocation* FindWorkingArchiveLocation();
    DMArchiveLocation* GetWorkingArchiveLocation();

    DMArchiveLocation* FindArchiveLocation(std::string_view name) const { return FindByName(*this, name); }
    bool IsSelectedArchiveLocal() const; // the selected profile asks an archive on this machine

    void UpdateArchiveLocation(const DMArchiveLocation& location, const DMArchiveLocation& values); // or adds it; saves
    bool MayDeleteArchiveLocation(std::string_view name) const; // else the user is told why not, and who uses it
    void DeleteArchiveLocation(std::string_view name);          // if it may be
    std::vector<std::string> DescribeArchiveLocations() const;

private:
    void ImportOlderArchiveLocations();
    void LoadMaster();
    void MarkMaster(const DMArchiveLocation& master);

    DMPACSProfileManager& profiles;
    std::vector<DMArchiveLocation> lastSeen; // for saving
};
