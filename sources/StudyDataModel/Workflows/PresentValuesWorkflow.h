#pragma once

#include "StudyDataModel/Workflows/DMPACSWorkflow.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"

#include <map>

// Asks the archive anew for values of the selected studies of a patient and of their images, which others may have
// changed since they were listed.
class PresentValuesWorkflow : public DMPACSWorkflow {
public:
    using Tags = std::vector<std::uint32_t>;
    using Values = std::map<std::uint32_t, std::string>; // by their tags; without those that are empty
    // Gets each element as soon as its values have come, on the user-interface thread.
    using Take = std::function<void(DMDicomTreeElement&, const Values&)>;

    PresentValuesWorkflow(DMQueryProfile profile, Tags tagsOfStudies, Tags tagsOfImages, Take take);

private:
    struct Question {
        platform::WeakPointer<DMDicomTreeElement> element; // in which the answers are, or which they are about
        int level;                                         // of what they are about
        QueryCriteria criteria;
    };

    void ReadElement(const DMDicomTreeElement& patient) override;
    void DoWork(DMDicomMessenger& messenger) override;
    void Ask(const Question& question);
    const Tags& GetTags(int level) const;

    const Tags tagsOfStudies, tagsOfImages;
    const Take take;
    std::vector<Question> questions;
};
