#include "StudyDataModel/Searches/DMRelevantStudyCriteria.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"

#include <algorithm>

bool DMRelevantStudyCriteria::Load(const std::string& keyPath) {
    criteria.clear();
    for (const std::string& key : FindNumberedKeys(keyPath + "\\DicomAttribute")) {
        DMRelevantStudyCriterion criterion;
        if (!criterion.Load(key))
            return false;
        criteria.push_back(std::move(criterion));
    }
    return true;
}

std::vector<DMDicomTreeElement*>
DMRelevantStudyCriteria::FindBestPriors(const std::vector<DMDicomTreeElement*>& currentStudies,
                                        const std::vector<DMDicomTreeElement*>& candidates) const {
    std::vector<DMDicomTreeElement*> priors;
    for (const auto* current : currentStudies)
        if (auto* prior = FindBestPrior(*current, candidates))
            priors.push_back(prior);
    return priors;
}

DMDicomTreeElement* DMRelevantStudyCriteria::FindBestPrior(const DMDicomTreeElement& current,
                                                           const std::vector<DMDicomTreeElement*>& candidates) const {
    DMDicomTreeElement* best = nullptr;
    for (auto* candidate : candidates)
        if ((!best || IsEarlier(*best, *candidate)) && !IsEarlier(current, *candidate) &&
            MatchesAll(current, *candidate))
            best = candidate;
    return best;
}

bool DMRelevantStudyCriteria::MatchesAll(const DMDicomTreeElement& current, const DMDicomTreeElement& candidate) const {
    return (HasSupplementsOnly(current) || !HasSupplementsOnly(candidate)) &&
           std::ranges::all_of(criteria, [&](const auto& criterion) { return criterion.Matches(current, candidate); });
}

bool DMRelevantStudyCriteria::IsEarlier(const DMDicomTreeElement& a, const DMDicomTreeElement& b) {
    const auto getMoment = [](const DMDicomTreeElement& study) {
        return std::pair(study.GetAttributeValue(tag::StudyDate, Relatives::All).value_or(""),
                         study.GetAttributeValue(tag::StudyTime, Relatives::All).value_or(""));
    };
    return getMoment(a) < getMoment(b);
}
