#include "LumedraDataModel/Operations/ArchiveOperations.h"

#include "Platform/Windows/UserWait.h"

using namespace std::chrono_literals;

namespace {

bool IsQueryInTree(const DMLumedraDocObserver& operation, const DMDicomTreeElement& root) {
    return operation.GetOperationType() == OperationType::Query &&
           std::ranges::any_of(operation.GetElements(),
                               [&](const platform::WeakPointer<DMDicomTreeElement>& reference) {
                                   const auto* const element = reference.Get();
                                   return element && (element == &root || element->IsDescendantOf(root));
                               });
}

} // namespace

ArchiveOperations::Observer ArchiveOperations::CreateObserver() {
    constexpr std::size_t mostObservers = 100;
    auto observer = std::make_shared<DMLumedraDocObserver>(&reports);
    observers.push_front(observer);
    if (observers.size() > mostObservers) {
        const auto ended = std::ranges::find_if(observers.rbegin(), observers.rend(),
                                                [](const auto& oldest) { return !oldest->IsRunning(); });
        if (ended != observers.rend())
            observers.erase(std::next(ended).base());
    }
    return observer;
}

ArchiveOperations::Observer ArchiveOperations::GetLastObserver() const {
    return observers.empty() ? nullptr : observers.front();
}

std::vector<ArchiveOperations::Observer> ArchiveOperations::GetRunning() const {
    std::vector<Observer> running;
    std::ranges::copy_if(observers, std::back_inserter(running), &DMLumedraDocObserver::IsRunning);
    return running;
}

std::vector<ArchiveOperations::Observer> ArchiveOperations::GetQueries(const DMDicomTreeElement& root) const {
    auto queries = GetRunning();
    std::erase_if(queries, [&](const auto& observer) { return !IsQueryInTree(*observer, root); });
    return queries;
}

bool ArchiveOperations::HasUntoldAnswer(const DMDicomTreeElement& root) const {
    return std::ranges::any_of(
        observers, [&](const auto& observer) { return observer->HasUntoldResult() && IsQueryInTree(*observer, root); });
}

ArchiveOperations::Observer ArchiveOperations::FindLastQuery(const DMDicomTreeElement& root) const {
    const auto found =
        std::ranges::find_if(observers, [&](const auto& observer) { return IsQueryInTree(*observer, root); });
    return found == observers.end() ? nullptr : *found;
}

bool ArchiveOperations::IsLoadingImages() const {
    return std::ranges::any_of(observers, [](const auto& observer) {
        return observer->IsRunning() && observer->GetOperationType() == OperationType::LoadImages;
    });
}

void ArchiveOperations::CancelAllOperations() {
    for (const auto& observer : std::vector(observers.begin(), observers.end()))
        if (!observer->ChangesArchive())
            observer->Cancel();
}

std::vector<std::string> ArchiveOperations::DescribeWriting() const {
    std::vector<std::string> descriptions;
    for (const auto& observer : GetRunning())
        if (observer->ChangesArchive())
            descriptions.push_back(observer->GetText() + "( " + std::to_string(observer->GetStepCount()) + "/" +
                                   std::to_string(observer->GetProgressRange()) + " )");
    return descriptions;
}

UnfinishedWriting ArchiveOperations::FinishWriting(std::chrono::milliseconds limit) {
    const auto end = std::chrono::steady_clock::now() + limit;
    const auto postponed = attributeWriter.Finish(std::min<std::chrono::milliseconds>(limit, 10s));
    const auto isOver = [&] { return DescribeWriting().empty() || std::chrono::steady_clock::now() >= end; };
    const auto getText = [&] {
        std::string text;
        for (const auto& line : DescribeWriting())
            text += line + "\n";
        return text;
    };
    platform::LetUserWait({.isOver = isOver, .getText = getText, .button = "Give Up"});
    const auto lost = DescribeWriting();
    for (const auto& observer : GetRunning()) {
        observer->EnablePosting(false); // the caller tells it
        observer->Cancel();
    }
    return {postponed, lost};
}
