#include "DicomDataModel/Network/DicomErrors.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"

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
    return {DMDicomErrorCode::COMMAND_FAILED, std::string(" (") + condition.text() + ")"};
}

constexpr std::uint16_t processingFailure = 0x0110, noSuchObject = 0x0112, notAuthorized = 0x0124,
                        resourceLimitation = 0x0213, outOfResources = 0xA700, cannotSend = 0xA702,
                        unknownDestination = 0xA801, otherClass = 0xA900, cannotUnderstand = 0xC000;

constexpr struct {
    std::uint16_t first;
    std::uint16_t last;
    const char* text;
} statusTexts[] = {
    {processingFailure, processingFailure, "The archive has failed to do this. Its log may tell why."},
    {noSuchObject, noSuchObject, "The archive does not have it any more."},
    {notAuthorized, notAuthorized, "The archive does not allow this workstation to do this."},
    {resourceLimitation, resourceLimitation, "The archive has no time or no room for this. It may be full."},
    {cannotSend, cannotSend, "The archive could not send its images there."},
    {outOfResources, outOfResources | 0xFF, "The archive has no time or no room for this. It may be full."},
    {unknownDestination, unknownDestination, "The archive does not know to which address it has to send."},
    {otherClass, otherClass | 0xFF, "The archive does not take data of this kind."},
    {cannotUnderstand, cannotUnderstand | 0xFFF, "The archive cannot process this."},
};

} // namespace

std::string DescribeStatus(std::uint16_t status) {
    char number[10];
    std::snprintf(number, sizeof number, "%04X", status);
    LogTrace(LogLevel::Warn, std::string("An archive has answered with the DICOM status ") + number + ".\n");
    const auto* const found = std::ranges::find_if(
        statusTexts, [=](const auto& entry) { return status >= entry.first && status <= entry.last; });
    return found != std::end(statusTexts) ? found->text : std::string("The archive has refused this (") + number + ").";
}

bool IsOutOfResources(std::uint16_t status) {
    return status == resourceLimitation || ((status & 0xFF00) == outOfResources && status != cannotSend);
}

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
