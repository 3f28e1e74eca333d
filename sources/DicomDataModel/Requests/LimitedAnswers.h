#pragma once

#include "DicomDataModel/Requests/DMDicomCommand.h"
#include "LumedraInfrastructure/Errors/DMException.h"

// An archive that limits its answers has told only these, and there are more. Nobody may take them for all.
class LimitedAnswers : public DMException {
public:
    explicit LimitedAnswers(DMDicomCommand::Datasets told);

    const std::shared_ptr<DMDicomCommand::Datasets> answers;
};
