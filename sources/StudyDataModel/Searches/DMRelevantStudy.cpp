#include "StudyDataModel/Searches/DMRelevantStudy.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/WorkList/StudiesOfOneDay.h"

#include <algorithm>

namespace {

StudyBegin GetBegin(const DMDicomTreeElement& study) {
    return {study.GetAttributeValue(tag::StudyDate, Relatives::All, ValueForm::Stored).value_or(""),
            study.GetAttributeValue(tag::StudyTime, Relatives::All, ValueForm::Stored).value_or("")};
}

} // namespace

DMRelevantStudy::DMRelevantStudy() {
    for (const std::string& key : FindNumberedKeys("RelevantStudy\\Criteria")) {
        DMRelevantStudyCriteria set;
        if (!set.Load(key)) {
            criteria.clear();
            // Queries come here from pool threads, while the user-interface thread may be waiting for them.
            platform::PostToUserInterfaceThread(
                [] { platform::ShowMessageBox(platform::LoadString(text::RelevantStudiesFailed)); });
            return;
        }
        criteria.push_back(std::move(set));
    }
}

const DMRelevantStudy& DMRelevantStudy::GetInstance() {
    static const DMRelevantStudy instance;
    return instance;
}

std::vector<DMDicomTreeElement*> DMRelevantStudy::FindRelevantStudies(const DMDicomTreeElement& patient) const {
    const auto currentStudies = patient.GetSelectedChildren();
    const auto isCurrent = [&](const DMDicomTreeElement& study) {
        const auto uid = study.GetAttributeValue(tag::StudyInstanceUID);
        return std::ranges::any_of(currentStudies, [&](const auto* current) {
            return current->GetAttributeValue(tag::StudyInstanceUID) == uid;
        });
    };
    std::vector<DMDicomTreeElement*> candidates;
    for (const auto& study : patient.GetChildren())
        if (!isCurrent(*study))
            candidates.push_back(study.get());

    auto relevant = FindAmong(candidates, currentStudies);
    std::erase_if(candidates, [&](const auto* candidate) {
        return std::ranges::any_of(
            currentStudies, [&](const auto* current) { return AreOfOneDay(GetBegin(*candidate), GetBegin(*current)); });
    });
    for (auto* const earlier : FindAmong(candidates, currentStudies))
        if (std::ranges::find(relevant, earlier) == relevant.end())
            relevant.push_back(earlier);
    return relevant;
}

std::vector<DMDicomTreeElement*>
DMRelevantStudy::FindAmong(const std::vector<DMDicomTreeElement*>& candidates,
                           const std::vector<DMDicomTreeElement*>& currentStudies) const {
    for (const auto& set : criteria)
        if (auto priors = set.FindBestPriors(currentStudies, candidates); !priors.empty())
            return priors;
    return {};
}
