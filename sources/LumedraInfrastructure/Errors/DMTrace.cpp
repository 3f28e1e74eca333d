#include "LumedraInfrastructure/Errors/DMTrace.h"

#include "LumedraInfrastructure/Errors/ComposeReport.h"

DMTrace::DMTrace(std::string description, std::source_location where)
    : DMTrace(DMBasicErrorCode::TRACE, where.file_name(), static_cast<int>(where.line()), std::move(description)) {}

DMTrace::DMTrace(const DMErrorCode& code, std::string sourceFile, int line, std::string description)
    : code(code),
      sourceFile(std::move(sourceFile)),
      line(line),
      text(ComposeReport(code, "Description:", description, this->sourceFile, line)) {}
