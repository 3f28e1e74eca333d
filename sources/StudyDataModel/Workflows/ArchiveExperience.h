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
    void NoteFailure(const DMArchiveLocation& archive, Clock::time_point begun, const DMException& exception);

    // Archives that have corrected a patient or study in their database alone send images that name others. What
    // differs is the correction. An image whose place the archive has confirmed is noted; the answer is true once in a
    // load, when there are so many that the archive had better be asked for all images of their series at once.
    bool NoteCorrectedImage(const DMArchiveLocation& archive, const std::string& correction,
                            Clock::time_point requested);
    void NoteCorrectedSeries(const DMArchiveLocation& archive, const std::string& correction, Clock::time_point asked,
                             std::set<std::string> sopInstanceUids);
    bool IsKnownAsCorrected(const DMArchiveLocation& archive, const std::string& correction,
                            Clock::time_point requested, const std::string& sopInstanceUid);

private:
    struct Correction {
        Clock::time_point begun; // the load
        int images = 0;          // that the archive was asked about one by one
        std::set<std::string> sopInstanceUids;
    };
    struct Archive {
        std::map<std::string, Clock::time_point> refusals; // by SOP class
        Clock::time_point lastImage;
        int failures = 0; // after a long wait, since the last image
        std::map<std::string, Correction> corrections;
        std::optional<DMException> verdict;
        Clock::time_point verdictTime;
    };
    Archive& Find(const DMArchiveLocation& archive);

    std::mutex lock;
    std::map<std::string, Archive> archives;
};
