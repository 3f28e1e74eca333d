#pragma once

#include "LumedraInfrastructure/Errors/DMErrorCode.h"

// The answers to commands of information systems, module 3. The numbers are what they get.
struct DMErrorCodePacsConnect {
    static constexpr DMErrorCode UnInitialized{3, 0, "DMErrorCodePacsConnect::UnInitialized"};
    static constexpr DMErrorCode InvalidConnection{3, 1, "DMErrorCodePacsConnect::InvalidConnection"};
    static constexpr DMErrorCode PacsLocationsNotFound{3, 2, "DMErrorCodePacsConnect::PacsLocationsNotFound"};
    static constexpr DMErrorCode ImageLocationEmpty{3, 3, "DMErrorCodePacsConnect::ImageLocationEmpty"};
    static constexpr DMErrorCode ViewDestinationNotFound{3, 4, "DMErrorCodePacsConnect::ViewDestinationNotFound"};
    static constexpr DMErrorCode ViewDestinationEmpty{3, 5, "DMErrorCodePacsConnect::ViewDestinationEmpty"};
    static constexpr DMErrorCode NoStudiesFound{3, 6, "DMErrorCodePacsConnect::NoStudiesFound"};
    static constexpr DMErrorCode NoAccessionNumbers{3, 7, "DMErrorCodePacsConnect::NoAccessionNumbers"};
    static constexpr DMErrorCode DatabasesNotInSync{3, 8, "DMErrorCodePacsConnect::DatabasesNotInSync"};
    static constexpr DMErrorCode Lumedra2Big{3, 25, "DMErrorCodePacsConnect::Lumedra2Big"};
    static constexpr DMErrorCode LumedraInval{3, 26, "DMErrorCodePacsConnect::LumedraInval"};
    static constexpr DMErrorCode LumedraNoEnt{3, 27, "DMErrorCodePacsConnect::LumedraNoEnt"};
    static constexpr DMErrorCode LumedraNoExec{3, 28, "DMErrorCodePacsConnect::LumedraNoExec"};
    static constexpr DMErrorCode LumedraNoMem{3, 29, "DMErrorCodePacsConnect::LumedraNoMem"};
    static constexpr DMErrorCode LumedraUnknown{3, 30, "DMErrorCodePacsConnect::LumedraUnknown"};
    static constexpr DMErrorCode HelpRequest{3, 50, "DMErrorCodePacsConnect::HelpRequest"};
    static constexpr DMErrorCode SyntaxError{3, 51, "DMErrorCodePacsConnect::SyntaxError"};
    static constexpr DMErrorCode NoParameters{3, 52, "DMErrorCodePacsConnect::NoParameters"};
    static constexpr DMErrorCode MissingMinusSign{3, 53, "DMErrorCodePacsConnect::MissingMinusSign"};
    static constexpr DMErrorCode AccessionNumberEmpty{3, 54, "DMErrorCodePacsConnect::AccessionNumberEmpty"};
    static constexpr DMErrorCode PatientIDEmpty{3, 55, "DMErrorCodePacsConnect::PatientIDEmpty"};
    static constexpr DMErrorCode AccessionNumbersOverflow{3, 56, "DMErrorCodePacsConnect::AccessionNumbersOverflow"};
    static constexpr DMErrorCode PatientIDOverflow{3, 57, "DMErrorCodePacsConnect::PatientIDOverflow"};
    static constexpr DMErrorCode NoPatientIDNorAccessionNumbers{
        3, 58, "DMErrorCodePacsConnect::NoPatientIDNorAccessionNumbers"};
    static constexpr DMErrorCode NoPatientIDWithMostRecentStudy{
        3, 59, "DMErrorCodePacsConnect::NoPatientIDWithMostRecentStudy"};
    static constexpr DMErrorCode MultipleAccNumbersWithSpeech{3, 60,
                                                              "DMErrorCodePacsConnect::MultipleAccNumbersWithSpeech"};
    static constexpr DMErrorCode PatientIDWithAddToMulti{3, 61, "DMErrorCodePacsConnect::PatientIDWithAddToMulti"};
    static constexpr DMErrorCode LoadingImages{3, 62, "DMErrorCodePacsConnect::LoadingImages"};
    static constexpr DMErrorCode OK{3, 100, "DMErrorCodePacsConnect::OK"};
};
