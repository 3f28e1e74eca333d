#include "StudyDataModel/Searches/DMRelevantStudyCriteria.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/WorkList/StudiesOfOneDay.h"

#include <algorithm>

namespace {

StudyBegin GetBegin(const DMDicomTreeElement& study) {
    return {study.GetAttributeValue(tag::StudyDate, Relatives::All, ValueForm::Stored).value_or(""),
            study.GetAttributeValue(tag::StudyTime, Relatives::All, ValueForm::Stored).value_or("")};
}

} // namespace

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
    for (const auto* current : currentStudies) {
        const auto isOfSameDay = [&](const auto* study) { return AreOfOneDay(GetBegin(*study), GetBegin(*current)); };
        auto remaining = candidates;
        auto* prior = FindBestPrior(*current, remaining);
        if (prior && isOfSameDay(prior)) {
            priors.push_back(prior);
            std::erase_if(remaining, isOfSameDay);
            prior = FindBestPrior(*current, remaining);
        }
        if (prior)
            priors.push_back(prior);
    }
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
    return std::ranges::all_of(criteria, [&](const auto& criterion) { return criterion.Matches(current, candidate); });
}

bool DMRelevantStudyCriteria::IsEarlier(const DMDicomTreeElement& a, const DMDicomTreeElement& b) {
    const auto getMoment = [](const DMDicomTreeElement& study) {
        return std::pair(study.GetAttributeValue(tag::StudyDate, Relatives::All).value_or(""),
                         study.GetAttributeValue(tag::StudyTime, Relatives::All).value_or(""));
    };
    return getMoment(a) < getMoment(b);
}
