#pragma once

#include <string>
#include <string_view>

class DMOrthoTemplateManager;

// Registers the templates that the list in the folder of the templates announces. A line that is not as it should be is
// passed over; of several templates with one id the first is taken.
class DMOrthoTemplateListReader {
public:
    DMOrthoTemplateListReader(std::string listFile, DMOrthoTemplateManager& templateManager)
        : fileName(std::move(listFile)), manager(templateManager) {}

    bool Read();                                                  // false when there is no list of the right version
    const std::string& GetErrorText() const { return errorText; } // what the user should know of the list

private:
    void ReadTemplate(std::string_view line);

    std::string fileName;
    DMOrthoTemplateManager& manager;
    std::string errorText;
};
