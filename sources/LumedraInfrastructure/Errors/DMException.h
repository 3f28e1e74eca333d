#pragma once

#include "LumedraInfrastructure/Errors/DMBasicErrorCode.h"

#include <exception>
#include <source_location>
#include <string>

// How every model and service class reports a failure: thrown by value, caught by reference. It never logs itself.
class DMException : public std::exception {
public:
    // The description is an English sentence, as a rule ending in "\n". Source file and line are those of the caller.
    DMException(const DMErrorCode& code, std::string description,
                std::source_location where = std::source_location::current());
    DMException(const DMErrorCode& code, std::string sourceFile, int line, std::string description);

    const char* what() const noexcept override { return report.c_str(); } // all of it in one text
    virtual const DMErrorCode& GetErrorCode() const { return code; }
    virtual const std::string& GetSourceFile() const { return sourceFile; }
    virtual int GetLine() const { return line; }
    virtual const std::string& GetDescription() const { return description; }

private:
    std::string report;
    DMErrorCode code;
    std::string sourceFile;
    int line;
    std::string description;
};
