#include "Expectations.h"

#include <algorithm>

std::size_t Expectations::Begin(const Values& values) {
    changes.push_back({.values = values, .begin = ++now});
    return changes.size() - 1;
}

void Expectations::End(std::size_t change, Outcome outcome) {
    changes[change].outcome = outcome;
    changes[change].end = ++now;
}

// What was there before a change that is done has gone with it.
std::set<std::string> Expectations::GetPossible(const std::string& thing) const {
    int lastBegin = -1;
    for (const Change& change : changes)
        if (change.outcome == Outcome::Done && change.values.contains(thing))
            lastBegin = std::max(lastBegin, change.begin);
    std::set<std::string> possible;
    if (lastBegin < 0)
        possible.insert("");
    for (const Change& change : changes)
        if (change.outcome != Outcome::NotDone && change.end >= lastBegin && change.values.contains(thing))
            possible.insert(change.values.at(thing));
    return possible;
}

std::set<std::string> Expectations::GetAllEver(const std::string& thing) const {
    std::set<std::string> values;
    for (const Change& change : changes)
        if (change.values.contains(thing))
            values.insert(change.values.at(thing));
    return values;
}

std::set<std::string> Expectations::GetThings() const {
    std::set<std::string> things;
    for (const Change& change : changes)
        for (const auto& [thing, value] : change.values)
            things.insert(thing);
    return things;
}
