#include "LumedraDataModel/Operations/AttributeQueue.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Commands/HandlerGuard.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

#include <map>

using namespace std::chrono_literals;

namespace {

// Before a change is tried again that has failed so often
std::chrono::seconds GetPause(int failures) {
    return std::min(60s, 3s * (1 << std::clamp(failures - 1, 0, 10)));
}

constexpr int mostTimesMissing = 4; // quality control takes an image away for some moments while it changes it
constexpr auto silentTime = 2min;   // for an archive that is there, but cannot store anything at the moment

} // namespace

// The first change on its way
class AttributeQueue::Request : public DMLumedraDocObserver {
public:
    explicit Request(AttributeQueue& queue) : DMLumedraDocObserver(&queue.listener), queue(queue) {
        StartOperation(OperationType::SetAttributes);
    }

    void OnResult(DMDicomTreeElement*) override { queue.OnAnswer(); }
    void OnError(const DMException& exception, DMDicomTreeElement*) override { queue.OnFailure(exception); }
    void Tell(const std::string& text, const DMException& reason) {
        DMLumedraDocObserver::OnError(DMException(reason.GetErrorCode(), text), nullptr);
    }

private:
    AttributeQueue& queue;
};

AttributeQueue::AttributeQueue(const DMArchiveLocation& location, OperationListener& listener)
    : archive(location), listener(listener) {
    nextTry.setSingleShot(true);
    QObject::connect(&nextTry, &QTimer::timeout, &nextTry, platform::Guarded([this] { StoreNext(); }));
}

AttributeQueue::~AttributeQueue() {
    if (request)
        request->Cancel(); // it reports nothing any more
}

void AttributeQueue::Add(std::shared_ptr<AttributeChange> change) {
    const auto isReplaced = [&](const auto& older) { return !older->isSent && older->HasSameTarget(*change); };
    if (const auto older = std::ranges::find_if(unstored, isReplaced); older != unstored.end()) {
        change->Replace(**older);
        unstored.erase(older);
    }
    if (const auto older = std::ranges::find_if(changes, isReplaced); older != changes.end()) {
        change->Replace(**older);
        *older = std::move(change);
    } else {
        change->isDelayTold = std::ranges::any_of(
            changes, [&](const auto& other) { return other->isDelayTold && other->HasSameTarget(*change); });
        changes.push_back(std::move(change));
    }
    StoreNext(); // perhaps the archive is there again
}

void AttributeQueue::StoreNext() {
    if (request || changes.empty())
        return;
    AttributeChange& next = *changes.front();
    next.isSent = true;
    const auto current = request = std::make_shared<Request>(*this); // it may end at once
    try {
        DMPACSWorkflowProxy::Set(next.GetKey(), next.GetAttribute().GetTag(), next.GetAttribute().GetValue(), current,
                                 {&archive, nullptr, DMSelectionFilter()}, next.GetMerge());
    } catch (const DMException& exception) {
        current->OnError(exception, nullptr);
    }
}

void AttributeQueue::OnAnswer() {
    if (!changes.front()->HasGivenWay())
        return OnEnd(nullptr);
    OnFailure(DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "It has been changed by somebody else since you opened it, and stays so."));
}

void AttributeQueue::OnFailure(const DMException& reason) {
    AttributeChange& change = *changes.front();
    const DMErrorCode& code = reason.GetErrorCode();
    if (code == DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT) {
        if (!std::exchange(isLackTold, true))
            request->Tell(archive.GetName() + " keeps images and reports only. \"Diagnosed\", and what you draw, "
                                              "measure, calibrate or turn, is gone when you end Lumedra.",
                          reason);
        return OnEnd(&reason);
    }
    const bool isArchiveAbsent = code == DMDicomErrorCode::ARCHIVE_NOT_FOUND;
    const bool isArchiveSilent = isArchiveAbsent || code == DMDicomErrorCode::ARCHIVE_TIMEOUT;
    const bool mayPass = code == DMDicomErrorCode::OBJECT_NOT_FOUND
                             ? ++change.timesMissing < mostTimesMissing
                             : isArchiveSilent || code == DMDicomErrorCode::COMMAND_FAILED;
    if (!mayPass) {
        request->Tell(
            "The archive has not stored this change:\n" + change.Describe() + "\n\n" + reason.GetDescription(), reason);
        return OnEnd(&reason);
    }
    if (const std::string news = TakeNewsOfDelay(isArchiveAbsent ? 0min : silentTime); !news.empty())
        request->Tell((isArchiveAbsent ? "This will be stored as soon as the archive can be reached:"
                                       : "The archive has not stored this yet. It is tried again:") +
                          news + "\n\n" + reason.GetDescription(),
                      reason);
    PutOff(isArchiveSilent);
}

void AttributeQueue::OnEnd(const DMException* failure) {
    const auto change = std::move(changes.front());
    changes.pop_front();
    request.reset();
    change->RemoveNote();
    const auto newer = std::ranges::find_if(changes, [&](const auto& other) { return other->HasSameTarget(*change); });
    if (newer != changes.end()) {
        if (failure)
            (*newer)->Replace(*change);
    } else if (failure && failure->GetErrorCode() == DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT) {
        change->KeepForSession();
        unstored.push_back(change);
    } else {
        change->UpdateElement(GetValueToStore(change->GetKey(), tag::PixPm).has_value());
    }
    StoreNext();
    if (change->done)
        change->done(failure);
}

void AttributeQueue::PutOff(bool isArchiveSilent) {
    request.reset();
    const auto change = changes.front();
    ++change->failures;
    std::stable_partition(changes.begin(), changes.end(),
                          [&](const auto& other) { return !other->IsFor(change->GetKey()); });
    if (isArchiveSilent || changes.front()->failures > 0)
        nextTry.start(GetPause(change->failures));
    else
        StoreNext();
}

// A line for each change that is as old.
std::string AttributeQueue::TakeNewsOfDelay(std::chrono::steady_clock::duration age) {
    std::string news;
    for (const auto& change : changes)
        if (std::chrono::steady_clock::now() - change->begin >= age && !std::exchange(change->isDelayTold, true))
            news += "\n" + change->Describe();
    return news;
}

std::vector<std::string> AttributeQueue::DescribeWaiting() const {
    std::vector<std::string> descriptions;
    for (const auto& change : changes)
        descriptions.push_back(change->Describe());
    return descriptions;
}

std::optional<std::string> AttributeQueue::GetValueToStore(const DMDicomTreeElement& element, std::uint32_t tag) const {
    std::optional<std::string> newest;
    for (const auto& change : changes)
        if (change->GetAttribute().HasTag(tag) && change->IsFor(element))
            newest = change->GetAttribute().GetValue();
    return newest;
}

void AttributeQueue::Restore(DMDicomTreeElement& tree) {
    std::multimap<AttributeChange::Place, AttributeChange*> known;
    for (const Changes* const list : {&unstored, &changes})
        for (const auto& change : *list)
            known.emplace(AttributeChange::GetPlace(change->GetKey()), change.get());
    for (const int level : {level::Study, level::Image})
        if (known.lower_bound({level, ""}) != known.lower_bound({level + 1, ""}))
            for (DMDicomTreeElement* const element : tree.GetDescendants(level)) {
                const auto [first, last] = known.equal_range(AttributeChange::GetPlace(*element));
                std::for_each(first, last, [&](const auto& change) { change.second->ShowIn(*element); });
            }
}

void AttributeQueue::ExpectEnd() {
    for (const auto& change : changes)
        change->isDelayTold = true;
    StoreNext();
}
