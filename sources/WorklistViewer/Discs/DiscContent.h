#pragma once

#include "StudyDataModel/WorkList/DMWorkList.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

class DMDicomTreeElement;
class DiscSession;

// Of an image and its study: an archive may have one image in the studies of two patients.
std::string JoinUids(const std::string& study, const std::string& image);
std::string GetUids(const DMDicomTreeElement& image);
std::string GetStudyUid(const std::string& uids);

struct DiscPatient {
    std::string name; // as people read it
    std::string id;
    std::string study; // if nothing else tells who it is

    auto operator<=>(const DiscPatient&) const = default;
};
using DiscPatients = std::set<DiscPatient>;

DiscPatients FindPatients(const std::vector<DMDicomTreeElement*>& images);
std::string GetNames(const DiscPatients& patients);

// What should be on a disc, by the images' UIDs. It lies beside the disc, which the next session may find half filled.
struct ImageSource {
    std::string archive;                              // its name
    bool isOfWholeStudy = false;                      // the user has chosen all of it
    std::map<std::uint32_t, std::string> listed = {}; // values of its study and series, by their tags
};
using WantedImages = std::map<std::string, ImageSource>;

WantedImages ReadWantedImages(const DiscSession& disc);
void NoteWantedImages(const DiscSession& disc, const WantedImages& images);

// What is on a disc that has not been written yet.
class DiscContent {
public:
    explicit DiscContent(const DiscSession& disc, const std::stop_token& stop = {});

    const WantedImages& GetWanted() const { return wanted; }
    const std::map<std::string, std::filesystem::path>& GetFiles() const { return files; } // by their images' UIDs
    const DMWorkList& GetWorkList() const { return *workList; } // as the images themselves tell it
    ImageSource GetSource(const DMDicomTreeElement& study) const;
    // In place of those that its first images tell themselves. A series from another console may have another time than
    // its study.
    void TakeListedValues(DMDicomTreeElement& study) const;

    // These are to be copied anew: the work list has only the others from now on.
    void ExpectAnew(const std::vector<DMDicomTreeElement*>& images);

    bool HasAnyOf(const std::string& study) const;
    bool HasAll(const DiscPatients& others) const;
    bool IsComplete() const { return CountMissing() == 0; }
    std::string Describe() const;           // "A CD with only 6 of 8 images of Doe, John"
    DiscPatients FindMixedPatients() const; // who share a study, as one who got his name while it was going on does

    // What this one has no room for: the studies that have not begun, and all of the one that goes on.
    WantedImages LeaveToNextDisc(const std::string& studyThatGoesOn);

private:
    void Add(const std::filesystem::path& file);
    std::size_t CountMissing() const;
    DiscPatients GetPatients() const;

    WantedImages wanted;
    std::map<std::string, std::filesystem::path> files;
    std::map<std::string, DiscPatients> patientsByStudy;
    std::unique_ptr<DMWorkList> workList = std::make_unique<DMWorkList>();
};
