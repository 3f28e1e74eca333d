#pragma once

#include "StudyDataModel/Searches/DMRelevantStudyCriteria.h"

// Finds earlier studies of a patient that a reader wants beside the current ones. What belongs together is set for the
// machine, under "RelevantStudy"; without settings nothing is found.
class DMRelevantStudy {
public:
    // Loads the settings; when they are damaged the user is told and nothing will be found.
    DMRelevantStudy();
    static const DMRelevantStudy& GetInstance(); // made on first use, which has to come after the start of the program

    // The current studies are the selected ones. What is found of their day may just be another part of the same
    // examination, so that it comes with what was there before that day. A study may come twice.
    std::vector<DMDicomTreeElement*> FindRelevantStudies(const DMDicomTreeElement& patient) const;

private:
    std::vector<DMDicomTreeElement*> FindAmong(const std::vector<DMDicomTreeElement*>& candidates,
                                               const std::vector<DMDicomTreeElement*>& currentStudies) const;

    std::vector<DMRelevantStudyCriteria> criteria; // the first set that finds something decides
};
