#pragma once

#include "LumedraInfrastructure/Errors/DMException.h"

#include <chrono>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>

class DMArchiveLocation;

// What the requests for images find out about archives. There are hundreds of them in a load, and those that come later
// need not all learn it the hard way. For any thread.
class ArchiveExperience {
public:
    using Clock = std::chrono::steady_clock;

    static ArchiveExperience& Instance();

    // Some archives hand out no images of a class on request. Each refusal costs them an association, so they are asked
    // again only after some minutes, or when the user has changed the location.
    bool RefusesToHandOut(const DMArchiveLocation& archive, const std::string& sopClassUid);
    void NoteRefusal(const DMArchiveLocation& archive, const std::string& sopClassUid);

    // An archive may be off, or have a wrong idea of where we are: then each request waits long in vain. Throws what
    // the others have ended with, when that is clear, unless this request was made later: the user tries again.
    void CheckHope(const DMArchiveLocation& archive, Clock::time_point requested);
    void NoteImage(const DMArchiveLocation& archive);
    bool HasSentImages(const DMArchiveLocation& archive); // so its settings are right
    void NoteFailure(const DMArchiveLocation& archive, Clock::time_point begun, const DMException& exception);

    // Archives that have corrected a patient or study in their database alone send images that name others. Whose the
    // images of a series are is asked once in a load.
    using Owners = std::map<std::string, std::set<std::string>>; // patient IDs by the UIDs of images
    std::optional<Owners> FindOwners(const DMArchiveLocation& archive, const std::string& series,
                                     Clock::time_point requested);
    void NoteOwners(const DMArchiveLocation& archive, const std::string& series, Owners owners);

private:
    struct Archive {
        std::map<std::string, Clock::time_point> refusals; // by SOP class
        Clock::time_point lastImage;
        int failures = 0;                                                   // after a long wait, since the last image
        std::map<std::string, std::pair<Clock::time_point, Owners>> owners; // by series
        std::optional<DMException> verdict;
        Clock::time_point verdictTime;
    };
    Archive& Find(const DMArchiveLocation& archive);

    std::mutex lock;
    std::map<std::string, Archive> archives;
};
