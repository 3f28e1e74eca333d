#pragma once

#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Support/Sandbox.h"

#include <filesystem>
#include <fstream>
#include <string>

// The folder of the orthopaedic templates, empty at first. The program asks the settings for it once, so it is the same
// for all tests.
class TemplateFolder {
public:
    TemplateFolder() {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
        DMEasyPersist::WriteString("Ortho", "Template Directory", folder.string() + "\\", false);
    }

    std::string Write(const std::string& name, const std::string& content) const {
        std::ofstream(folder / name, std::ios::binary) << content;
        return folder / name;
    }

private:
    std::filesystem::path folder = test::SandboxFolder() / "templates";
};
