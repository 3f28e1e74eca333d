#pragma once

#include "DicomDataModel/DMDicomMetaModel.h"

// The attributes of an answer from a modality work-list server. Those of the scheduled procedure step lie in a sequence
// of the answer; the model's one level has the others.
class DMDicomModalityMetaModel : public DMDicomMetaModel {
public:
    static const DMDicomModalityMetaModel& GetInstance();

    static bool IsScheduledProcedureStepTag(std::uint32_t tag);

    // Date, time and description of a study have other tags before it is made. Other tags stay as they are.
    static std::uint32_t ToWorklistTag(std::uint32_t studyTag);
    static std::uint32_t FromWorklistTag(std::uint32_t worklistTag);

private:
    DMDicomModalityMetaModel();
};
