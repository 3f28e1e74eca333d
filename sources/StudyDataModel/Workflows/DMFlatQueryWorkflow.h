#pragma once

#include "StudyDataModel/Workflows/DMPACSWorkflow.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"

// Replaces the children of an element by the answers to one query, whatever they are about. From a modality work-list
// server they are scheduled procedure steps.
class DMFlatQueryWorkflow : public DMPACSWorkflow {
public:
    DMFlatQueryWorkflow(DMQueryProfile profile, std::vector<std::uint32_t> returnKeys);

private:
    void DoWork(DMDicomMessenger& messenger) override;
    void UpdateElement(DMDicomTreeElement& element) override;

    bool IsWorklistServer() const;
    bool BelongsToStep(std::uint32_t tag) const; // in the sequence that has the scheduled procedure step
    void PutReturnKeys(DMDataset& request) const;
    void PutCriterion(DMDataset& request, const DMDicomAttribute& criterion) const;
    QueryCriteria GetCriteria() const;
    bool IsOfOtherOrder(const DMDataset& response, const QueryCriteria& criteria) const;
    std::unique_ptr<DMDicomTreeElement> CreateResult(const DMDataset& response) const;

    const std::vector<std::uint32_t> returnKeys;
    std::vector<std::unique_ptr<DMDicomTreeElement>> results;
};
