#include "StudyDataModel/Searches/DMRelevantStudy.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserInterfaceThread.h"

#include <algorithm>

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

    for (const auto& set : criteria)
        if (auto priors = set.FindBestPriors(currentStudies, candidates); !priors.empty())
            return priors;
    return {};
}
