#pragma once

#include "LumedraInfrastructure/Errors/DMBasicErrorCode.h"

#include <source_location>
#include <string>

// A record for the log that is no failure.
class DMTrace {
public:
    explicit DMTrace(std::string description, std::source_location where = std::source_location::current());
    DMTrace(const DMErrorCode& code, std::string sourceFile, int line, std::string description);
    virtual ~DMTrace() = default;

    virtual const DMErrorCode& GetErrorCode() const { return code; }
    virtual const std::string& GetSourceFile() const { return sourceFile; }
    virtual int GetLine() const { return line; }
    virtual const std::string& GetText() const { return text; } // all of it in one text

private:
    DMErrorCode code;
    std::string sourceFile;
    int line;
    std::string text;
};
