#pragma once

#include <string>

class DMDicomTreeElement;
class DMDisplaySetManager;

// These tell a study from the others whose images are opened, whatever is selected in the work list by now. The element
// is the study or lies in it. Two studies of one day are told apart by their times.

// One of a later day is there, too. Of those of one day each is to be read.
bool IsOfPriorStudy(const DMDicomTreeElement& element, const DMDisplaySetManager& opened);
bool IsOtherStudyOfSameDay(const DMDicomTreeElement& element, const DMDisplaySetManager& opened); // there
// "24-12-2026", or "24-12-2026 09:12" when another one is of the same day
std::string DescribeStudyDate(const DMDicomTreeElement& element, const DMDisplaySetManager& opened);
// "24-12-2026 09:12", as a picture tells it that leaves the others; empty when the patient has no other of that day
std::string DescribeTimeAmongStudiesOfSameDay(const DMDicomTreeElement& element);
// "Doe, John (4711), study of 24-12-2026"
std::string DescribeStudy(const DMDicomTreeElement& element, const DMDisplaySetManager& opened);
std::string DescribeStudy(const DMDicomTreeElement& element); // always with its time, if that is known
