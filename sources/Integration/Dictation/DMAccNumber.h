#pragma once

#include <string>

// Whether two studies have the same accession number. Sites form them differently.
class DMAccNumber {
public:
    virtual ~DMAccNumber() = default;
    virtual bool IsEqual(const std::string& a, const std::string& b) const { return a == b; }
};

// What stands behind the first '.' tells the parts of one order apart.
class DMDottedAccNumber : public DMAccNumber {
public:
    bool IsEqual(const std::string& a, const std::string& b) const override {
        return a.substr(0, a.find('.')) == b.substr(0, b.find('.'));
    }
};

// What stands behind the sixth character does.
class DMAccNumber6 : public DMAccNumber {
public:
    static constexpr std::size_t length = 6;

    bool IsEqual(const std::string& a, const std::string& b) const override {
        return a.substr(0, length) == b.substr(0, length);
    }
};
