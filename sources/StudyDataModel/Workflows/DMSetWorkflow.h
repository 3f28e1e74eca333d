#pragma once

#include "StudyDataModel/Workflows/DMPACSWorkflow.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"

// Writes an attribute of a patient, study, series or image to the archive and then sets it in the element. Takes a
// DMMessengerSet.
class DMSetWorkflow : public DMPACSWorkflow {
public:
    using DMPACSWorkflow::DMPACSWorkflow;

private:
    void ReadElement(const DMDicomTreeElement& element) override;
    void DoWork(DMDicomMessenger& messenger) override;
    void UpdateElement(DMDicomTreeElement& element) override;
    void Store();
    void StoreMerged(const DMMessengerSet::Merge& merge);
    std::string QueryPresentValue();
    std::string AskForPresentValue();
    std::optional<std::string> AskForPresentValue(const QueryCriteria& parents); // none: it is not there
    void Pause(std::chrono::steady_clock::duration time) const;                  // a cancel ends it

    QueryCriteria criteria;        // the level, then the element's unique key
    QueryCriteria ancestors;       // unique keys of its study and series, where it knows them
    DMDicomAttribute attribute{0}; // with the value that the archive has in the end
    std::string calibration;       // that the archive has beside annotations
};
