#include "LumedraInfrastructure/Errors/ComposeReport.h"

#include <cstdio>

std::string ComposeReport(const DMErrorCode& code, std::string_view label, std::string_view description,
                          std::string_view sourceFile, int line) {
    char numbers[32];
    std::snprintf(numbers, sizeof numbers, "{(%02d:%02d-", code.GetModule(), code.GetCode());

    std::string report = numbers;
    report += code.GetText();
    report += ")\n";
    report += label;
    report += description;
    report += "\nSource:";
    report += sourceFile;
    report += '@';
    report += std::to_string(line);
    report += "}\n";
    return report;
}
