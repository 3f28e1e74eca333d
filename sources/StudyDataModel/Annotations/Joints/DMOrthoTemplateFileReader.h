#pragma once

#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateData.h"

// The folder of the template list and of all template files, as the settings of the machine name it; empty when there
// is none. It stays the same until the program ends.
const std::string& GetTemplateDirectory();

// Reads the outline of a template from its file, which may be enciphered. What is wrong is thrown as a
// DMOrthoTemplateErrorCode with the file's path.
class DMOrthoTemplateFileReader {
public:
    explicit DMOrthoTemplateFileReader(const std::string& fileName);

    DMOrthoTemplateOutline Read() const;
    DMOrthoTemplateOutline ReadTemplateFile(std::string text) const; // from the plain text of a file

    static bool IsEnciphered(std::string_view content) { return content.find("points") == content.npos; }
    static std::string Decipher(std::string content);

private:
    std::string ReadFile() const;

    std::string path;
};
