#include "LumedraInfrastructure/Errors/DMException.h"

#include "LumedraInfrastructure/Errors/ComposeReport.h"

DMException::DMException(const DMErrorCode& code, std::string description, std::source_location where)
    : DMException(code, where.file_name(), static_cast<int>(where.line()), std::move(description)) {}

DMException::DMException(const DMErrorCode& code, std::string sourceFile, int line, std::string description)
    : report(ComposeReport(code, " Description:", description, sourceFile, line)),
      code(code),
      sourceFile(std::move(sourceFile)),
      line(line),
      description(std::move(description)) {}
