#pragma once

#include "archive/Objects/ObjectStore.h"

#include <condition_variable>
#include <deque>
#include <thread>

namespace archive {

// Changes of many objects that go on in the background, one after the other, while the workstation asks how far they
// are.
class Transactions {
public:
    explicit Transactions(ObjectStore& changed);

    // Answers the transaction's UID.
    std::string Start(std::vector<std::string> objects, ObjectStore::Change change);

    struct Progress {
        bool finished = false;
        bool failed = false;
        std::map<ChangeStep, int> percents;
        int questions = 0; // how often it was asked for
    };
    std::optional<Progress> Ask(const std::string& uid);

    // Where images of a series go that are moved to another study. Only changes may ask, which run one after the other.
    std::string SeriesInStudy(const std::string& series, const std::string& study);

private:
    struct Transaction {
        std::string uid;
        std::vector<std::string> objects;
        ObjectStore::Change change;
    };

    void Work(const std::stop_token& stop);

    ObjectStore& store;
    std::mutex lock;
    std::condition_variable_any started;
    std::deque<Transaction> waiting;
    std::map<std::string, Progress> progress;
    std::map<std::pair<std::string, std::string>, std::string> movedSeries;
    std::jthread worker; // last, so that it ends before what it uses
};

std::string MakeUid();

} // namespace archive
