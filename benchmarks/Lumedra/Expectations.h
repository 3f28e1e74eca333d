#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

// What an archive has to hold by what its workstations have said. Things have names, such as "patient of 2.25.7"; one
// that has gone has an empty value. When two change the same thing at once, either may have been the last.
class Expectations {
public:
    using Values = std::map<std::string, std::string>;
    enum class Outcome { UnderWay, Done, NotDone, Unclear };

    explicit Expectations(const Values& first) : changes{{first, Outcome::Done, 0, 0}} {}

    std::size_t Begin(const Values& values); // answers the change's number
    void End(std::size_t change, Outcome outcome);

    std::set<std::string> GetPossible(const std::string& thing) const;
    std::set<std::string> GetAllEver(const std::string& thing) const;
    std::set<std::string> GetThings() const;

private:
    static constexpr int never = 1'000'000'000;
    struct Change {
        Values values;
        Outcome outcome = Outcome::UnderWay;
        int begin = 0, end = never;
    };

    std::vector<Change> changes;
    int now = 0; // counts on with each call
};
