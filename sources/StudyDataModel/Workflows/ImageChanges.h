#pragma once

#include "StudyDataModel/Searches/DMQueryProfile.h"

#include <chrono>
#include <cstddef>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

class DMDicomTreeElement;

// As people read them: "Doe, John (4711)"
struct PatientChange {
    std::string former;
    std::string present;
};

// What has become of a study and its images in the archive since the tree learnt of them: a scanner may still be
// sending, quality control may have moved some to another patient, or given him all of the study.
struct ImageChanges {
    // Without what scanners write about the dose and the like, as it often comes last, unless that is asked for
    std::set<std::string> added;             // their UIDs
    std::vector<std::string> extendedSeries; // by them: "9 Delayed 5 mm"
    std::size_t addedReports = 0;            // and comments, by others; those that were stored here are in the tree
    std::set<std::string> removed;
    std::set<std::string> removedDocuments; // reports and the like, which do not count as images
    std::set<std::string> corrections;      // "PatientOrientation: L\F, now R\F"
    std::optional<PatientChange> patient;
    // Who has it beside him since, as in some archives. Stands among the corrections, too, unless nothing but reports
    // has stayed with the former one.
    std::optional<PatientChange> furtherPatient;
    // Of the same patient and day, that have come since and are not diagnosed: "DX 2026-12-28 14:10"
    std::vector<std::string> otherStudies;
    std::vector<std::string> earlierStudies; // and read ones of the day, that have come: "CT 2024-12-01 Thorax"
    std::set<std::string> readStudies;       // UIDs of those that were there: diagnosed by now, or deleted
    std::vector<ImageChanges> beside;        // of the studies beside it, in their order, as far as the archive has told
    bool areUnknown = false;                 // the archive was away, or too slow
};

// Pages and reports that scanners write about the dose and the like: nobody has to read them, but they belong to their
// patient.
enum class Records { LeftOut, Counted };

// Asks the archive what has changed since the study was remembered, which may have left the tree by then, without other
// studies. Of series that were not there only the wanted ones count, if any are named. For a thread that may wait for
// it. Throws when the archive does not tell.
using AskForChanges = std::function<ImageChanges(const std::stop_token&)>;
AskForChanges RememberImages(const DMDicomTreeElement& study, const DMArchiveLocation& archive,
                             std::set<std::string> wantedSeries = {}, Records records = Records::LeftOut);

// Where the archive has images that are gone from their study
struct NewPlace {
    struct Series {
        std::string modality;
        std::set<std::string> images;
    };
    std::string study;                    // its UID
    std::string patient;                  // "Doe, John (4711)"; empty when he is still the same
    std::string patientId;                // whoever he is
    std::string patientName;              // as the archive has it
    std::map<std::string, Series> series; // by their UIDs, without reports and the like
    std::size_t movedImages = 0;          // others may be elsewhere
    std::set<std::string> others;         // images that are there beside them, without what scanners write
};

// For a thread that may wait for it. Finds none when they are deleted, or the archive cannot look for an image alone.
std::optional<NewPlace> FindNewPlace(const DMDicomTreeElement& formerStudy, const DMArchiveLocation& archive,
                                     const std::set<std::string>& images, const std::stop_token& stop);

// Asks while the user waits. Throws when the archive does not tell, or is silent for so long. It is asked about the
// studies beside this one at the same time, and nobody waits much longer for them.
ImageChanges FindImageChanges(const DMDicomTreeElement& study, const DMQueryProfile& profile,
                              std::chrono::seconds longestSilence,
                              const std::vector<AskForChanges>& questionsBeside = {});
