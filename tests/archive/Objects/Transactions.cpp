#include "archive/Objects/Transactions.h"

#include <iostream>
#include <random>

namespace archive {

Transactions::Transactions(ObjectStore& changed)
    : store(changed), worker([this](const std::stop_token& stop) { Work(stop); }) {}

std::string Transactions::Start(std::vector<std::string> objects, ObjectStore::Change change) {
    auto uid = MakeUid();
    const std::lock_guard guard(lock);
    progress[uid] = {};
    waiting.push_back({uid, std::move(objects), std::move(change)});
    started.notify_one();
    return uid;
}

std::optional<Transactions::Progress> Transactions::Ask(const std::string& uid) {
    const std::lock_guard guard(lock);
    const auto asked = progress.find(uid);
    if (asked == progress.end())
        return std::nullopt;
    ++asked->second.questions;
    return asked->second;
}

std::string Transactions::SeriesInStudy(const std::string& series, const std::string& study) {
    auto& moved = movedSeries[{series, study}];
    if (moved.empty())
        moved = MakeUid();
    return moved;
}

void Transactions::Work(const std::stop_token& stop) {
    std::unique_lock guard(lock);
    while (started.wait(guard, stop, [this] { return !waiting.empty(); })) {
        const auto transaction = std::move(waiting.front());
        waiting.pop_front();
        guard.unlock();
        const auto report = [&](ChangeStep step, int percent) {
            const std::lock_guard reporting(lock);
            progress[transaction.uid].percents[step] = percent;
        };
        bool changed = false;
        try {
            changed = store.ChangeObjects(transaction.objects, transaction.change, report);
        } catch (const std::exception& failure) {
            std::cerr << "Changing objects: " << failure.what() << '\n';
        }
        guard.lock();
        progress[transaction.uid].finished = true;
        progress[transaction.uid].failed = !changed;
    }
}

// UIDs need no registered root when they are made of 2.25 and a random number below 2^128.
std::string MakeUid() {
    std::random_device random;
    std::uniform_int_distribution<std::uint64_t> digits(1'000'000'000'000'000'000, 9'999'999'999'999'999'999U);
    return "2.25." + std::to_string(digits(random)) + std::to_string(digits(random));
}

} // namespace archive
