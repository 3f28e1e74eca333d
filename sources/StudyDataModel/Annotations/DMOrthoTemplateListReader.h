#pragma once

#include <string>
#include <string_view>

class DMOrthoTemplateManager;

// Registers the templates that the list in the folder of the templates announces. A line that is not as it should be is
// passed over; of several templates with one id the first is taken and the user is told.
class DMOrthoTemplateListReader {
public:
    DMOrthoTemplateListReader(std::string listFile, DMOrthoTemplateManager& templateManager)
        : fileName(std::move(listFile)), manager(templateManager) {}

    bool Read(); // false when there is no list of the right version; the error text tells why
    const std::string& GetErrorText() const { return errorText; }

private:
    void ReadTemplate(std::string_view line);

    std::string fileName;
    DMOrthoTemplateManager& manager;
    std::string errorText;
};
