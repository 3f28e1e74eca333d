#pragma once

#include <string>

namespace test {

// While it lives the process has a language that writes numbers with a decimal comma.
class CommaLocale {
public:
    CommaLocale();
    ~CommaLocale();
    CommaLocale(const CommaLocale&) = delete;
    CommaLocale& operator=(const CommaLocale&) = delete;

private:
    std::string previous;
};

} // namespace test
