#pragma once

#include "StudyDataModel/Workflows/ImageChanges.h"

#include <optional>
#include <string>
#include <vector>

class DMDicomTreeElement;
class DMPACSProfile;
class DMWorkList;

// Quality control corrects and moves studies while others read them, and what is open still names the former patient.

// Both, with an empty line for what the user can do
std::string DescribeNewPatient(const PatientChange& change, const std::string& what = "this study");

// Shows both patients above the question.
bool ConfirmsNewPatient(const PatientChange& change, const std::string& question);

// When studies that are open beside this one are not its patient's any more, were corrected, or images of them are
// gone, the user is asked whether he goes on. The changes are those of this study and of the others.
bool ConfirmsStudiesBeside(const DMDicomTreeElement& study, const ImageChanges& changes,
                           const std::vector<DMDicomTreeElement*>& others, const std::string& question);

// Without reports and the like, which others may replace.
std::vector<const DMDicomTreeElement*> GetOpenImages(DMDicomTreeElement& study);

// Those that have open images
std::vector<DMDicomTreeElement*> GetOpenStudiesBeside(const DMDicomTreeElement& study, const DMWorkList& workList);

// What is known here and has changed in the archive: a line for each study, which is asked about once.
struct OutdatedStudies {
    std::string moved; // under another patient by now, or with images that are not in their study any more
    std::string corrected;
    std::size_t newReports = 0;   // and comments, by others
    bool isArchiveSilent = false; // then nothing is known of some
};
// Of images, reports and whole studies. None when the user does not wait for the answer.
std::optional<OutdatedStudies> FindOutdatedStudies(const std::vector<const DMDicomTreeElement*>& elements,
                                                   const DMPACSProfile& profile);

// For what is to leave this workstation with its patient's name on it. False when some are not his any more, which the
// user is told, and when he does not wait for the answer.
bool BelongToTheirPatients(const std::vector<const DMDicomTreeElement*>& elements, const DMPACSProfile& profile);
// For a report: he is also asked when others have written about its study since he opened it, and when the archive does
// not tell.
bool IsReportUpToDate(const DMDicomTreeElement& report, const DMPACSProfile& profile);
// For images: he is also asked about those whose side, for example, was corrected, and when the archive does not tell.
// False, too, when they have gone by the time he answers.
bool AreAsInArchive(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile);
