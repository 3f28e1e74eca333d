#include "Support/CommaLocale.h"

#include "Support/Sandbox.h"

#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

namespace test {

CommaLocale::CommaLocale() : previous(std::setlocale(LC_ALL, nullptr)) {
    const auto folder = SandboxFolder() / "locales";
    std::filesystem::create_directories(folder);
    const auto command = "localedef -i de_DE -f UTF-8 '" + (folder / "de_DE.UTF-8").string() + "'";
    EXPECT_EQ(std::system(command.c_str()), 0);
    setenv("LOCPATH", folder.c_str(), 1);
    std::setlocale(LC_ALL, "de_DE.UTF-8");
    EXPECT_STREQ(std::localeconv()->decimal_point, ",");
}

CommaLocale::~CommaLocale() {
    std::setlocale(LC_ALL, previous.c_str());
    unsetenv("LOCPATH");
}

} // namespace test
