#pragma once

#include "StudyDataModel/Searches/DMRelevantStudyCriterion.h"

// Says which earlier study belongs to a study: the most recent one that meets all criteria.
class DMRelevantStudyCriteria {
public:
    bool Load(const std::string& keyPath); // from the settings of the machine

    // One for each current study that has one.
    std::vector<DMDicomTreeElement*> FindBestPriors(const std::vector<DMDicomTreeElement*>& currentStudies,
                                                    const std::vector<DMDicomTreeElement*>& candidates) const;
    DMDicomTreeElement* FindBestPrior(const DMDicomTreeElement& current,
                                      const std::vector<DMDicomTreeElement*>& candidates) const; // null when none
    bool MatchesAll(const DMDicomTreeElement& current, const DMDicomTreeElement& candidate) const;
    static bool IsEarlier(const DMDicomTreeElement& a, const DMDicomTreeElement& b);

private:
    std::vector<DMRelevantStudyCriterion> criteria;
};
