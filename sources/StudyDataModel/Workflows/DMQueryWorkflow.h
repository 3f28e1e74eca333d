#pragma once

#include "StudyDataModel/Workflows/DMPACSWorkflow.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"

// Asks the archive for what lies below an element of the tree. The selection filter chooses among the answers, and what
// it selects is followed further down: so one run on the work list also finds the images of, say, the last study of the
// patient who is selected.
class DMQueryWorkflow : public DMPACSWorkflow {
public:
    using DMPACSWorkflow::DMPACSWorkflow;

private:
    using ElementPointer = platform::WeakPointer<DMDicomTreeElement>;

    // What is asked about an element.
    struct Question {
        int level = 0; // of the element
        QueryCriteria criteria;
        QueryCriteria identity;                 // of a patient; answers about others are left out
        std::vector<std::uint32_t> furtherTags; // that are to be told, too
    };

    void ReadElement(const DMDicomTreeElement& element) override;
    void DoWork(DMDicomMessenger& messenger) override;

    void QueryTree(const ElementPointer& element);
    void QueryChildren(const ElementPointer& element, int stopLevel);
    void QueryWorkList(const ElementPointer& workList, const QueryCriteria& criteria);
    void AskAboutStudy(const ElementPointer& study);
    void BasicQuery(const ElementPointer& element, const Question& question);
    void QueryStudies(const ElementPointer& patient, const Question& question);
    DMDicomTreeElement::Children FindChildren(const Question& question);
    DMDicomCommand::Datasets AskForChildren(const Question& question, int childLevel);
    DMDicomCommand::Datasets FindStudies(const QueryCriteria& criteria);
    DMDicomCommand::Datasets Query(const QueryCriteria& question);

    int GetStopLevel(int level) const;
    Question GetDefaultKeys(const DMDicomTreeElement& element) const;
    QueryCriteria GetSeriesConditions() const; // which the listed series have to meet

    Completeness completeness = Completeness::Complete; // of the last answers about a patient's studies
    std::string allergies;                              // that these tell
    std::optional<std::string> onlyPatient;             // of the study that is asked about, if others have it, too
    std::string missingCharacterSet;                    // of the answers; see DMDicomTreeElement
};
