#include "DicomDataModel/Requests/LimitedAnswers.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"

LimitedAnswers::LimitedAnswers(DMDicomCommand::Datasets told)
    : DMException(DMDicomErrorCode::COMMAND_FAILED,
                  "The archive has told only a part of what it has, as it limits its answers.\n"
                  "Have the limit raised there, or search for less."),
      answers(std::make_shared<DMDicomCommand::Datasets>(std::move(told))) {}
