#include "DicomDataModel/DicomErrors.h"

#include "LumedraInfrastructure/DMException.h"

#include <dcmtk/dcmnet/cond.h>

#include <cstdio>

namespace {

struct Description {
    DMErrorCode code;
    std::string text;
};

Description Describe(const OFCondition& condition) {
    if (condition == DUL_PEERABORTEDASSOCIATION)
        return {DMDicomErrorCode::COMMAND_FAILED,
                ".Dicom Error (DIMSE_PEERABORTEDASSOCIATION). Archive aborted association."};
    if (condition == DIMSE_SENDFAILED)
        return {DMDicomErrorCode::ARCHIVE_NOT_FOUND,
                ". Dicom Error (DIMSE_SENDFAILED). Failed to send command. Probably archive is down."};
    char numbers[20];
    std::snprintf(numbers, sizeof numbers, "%08x:%08x:", condition.module(), condition.code());
    return {DMDicomErrorCode::COMMAND_FAILED, std::string(".Dicom Error (") + numbers + condition.text() + ")"};
}

} // namespace

void ThrowDicomConditionError(const OFCondition& condition, std::string_view failedStep, std::source_location where) {
    if (condition.good())
        return;
    const auto [code, text] = Describe(condition);
    throw DMException(code, std::string(failedStep) + text, where);
}

void ThrowDMException(const DMErrorCode& code, std::string_view text, std::uint32_t number,
                      std::source_location where) {
    std::string description(text);
    if (number != 0) {
        char hexadecimal[16];
        std::snprintf(hexadecimal, sizeof hexadecimal, " (%08x) ", number);
        description += hexadecimal;
    }
    throw DMException(code, std::move(description), where);
}
