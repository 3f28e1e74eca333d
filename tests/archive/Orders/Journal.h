#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <string>

namespace archive {

struct Record;

// What the archive saw and did, one line an event: its kind, then tab-parted fields "name=value".
class Journal {
public:
    // Each event is also written to the standard output.
    void Follow() { followed = true; }

    using Fields = std::map<std::string, std::string>;
    void Add(const std::string& kind, const Fields& fields);

    std::string Text() const;
    void Clear();

private:
    mutable std::mutex lock;
    std::deque<std::string> lines;
    bool followed = false;
};

std::string FormatStatus(int status); // "0xA700"

// The fields of a request's attributes, named by their tags. Passwords are left out.
void AddAttributes(Journal::Fields& fields, const Record& record, const std::string& prefix = {});

} // namespace archive
