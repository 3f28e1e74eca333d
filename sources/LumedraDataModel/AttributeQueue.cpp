#include "LumedraDataModel/AttributeQueue.h"

#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraDataModel/DMLumedraDocObserver.h"
#include "LumedraInfrastructure/DMException.h"
#include "Platform/HandlerGuard.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

using namespace std::chrono_literals;

namespace {

// Before an archive is asked again
constexpr std::chrono::milliseconds longestPause = 1min;

// Another reader, whom the archive answers much later, may overwrite annotations that he has not seen. So they are
// looked at once more.
constexpr auto timeUntilNextLook = 10s;
constexpr int mostLooks = 3; // should the archive not answer

constexpr auto silentTime = 2min; // for an archive that is there, but cannot store anything at the moment

// It is not there, has no time or no room. That passes, while a refusal stays.
bool IsWorthAnotherTry(const DMErrorCode& code) {
    return code == DMDicomErrorCode::ARCHIVE_NOT_FOUND || code == DMDicomErrorCode::ARCHIVE_TIMEOUT ||
           code == DMDicomErrorCode::COMMAND_FAILED;
}

} // namespace

// The first change on its way
class AttributeQueue::Request : public DMLumedraDocObserver {
public:
    explicit Request(AttributeQueue& queue) : queue(queue) {
        SetWindow(queue.window);
        StartOperation(OperationType::SetAttributes);
    }

    void OnResult(DMDicomTreeElement*) override { queue.OnEnd(nullptr); }
    void OnError(const DMException& exception, DMDicomTreeElement* element) override {
        if (queue.changes.front()->looks > 0)
            return queue.PutOff();
        if (exception.GetErrorCode() == DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT && IsMark()) {
            if (!std::exchange(queue.isLackTold, true))
                TellLack(exception, element);
            return queue.OnEnd(&exception);
        }
        if (!IsWorthAnotherTry(exception.GetErrorCode())) {
            Tell("The archive has not stored this change:\n" + queue.changes.front()->GetDescription(), exception,
                 element);
            return queue.OnEnd(&exception);
        }
        const bool isThere = exception.GetErrorCode() != DMDicomErrorCode::ARCHIVE_NOT_FOUND;
        if (const std::string news = queue.TakeNewsOfDelay(isThere ? silentTime : 0min); !news.empty())
            Tell((isThere ? "The archive has not stored this yet. It is tried again:"
                          : "This will be stored as soon as the archive can be reached:") +
                     news,
                 exception, element);
        queue.PutOff();
    }

private:
    bool IsMark() const { return queue.changes.front()->GetKey().GetLevel() == level::Image; }

    // Most makers' archives have no service for it.
    void TellLack(const DMException& reason, DMDicomTreeElement* element) {
        const std::string text =
            " keeps images and reports only. What you draw, measure, calibrate or turn is gone when you open another "
            "patient. Print or export the images on which you need it.";
        DMLumedraDocObserver::OnError(
            DMException(reason.GetErrorCode(), queue.changes.front()->GetLocation().GetName() + text), element);
    }

    void Tell(const std::string& what, const DMException& reason, DMDicomTreeElement* element) {
        DMLumedraDocObserver::OnError(DMException(reason.GetErrorCode(), what + "\n\n" + reason.GetDescription()),
                                      element);
    }

    AttributeQueue& queue;
};

AttributeQueue::AttributeQueue(const DMArchiveLocation& location, platform::WindowHandle window)
    : address(location.GetConnectionString()), window(std::move(window)) {
    nextTry.setSingleShot(true);
    QObject::connect(&nextTry, &QTimer::timeout, &nextTry, platform::Guarded([this] { StoreNext(); }));
    nextLook.setSingleShot(true);
    QObject::connect(&nextLook, &QTimer::timeout, &nextLook, platform::Guarded([this] { LookAgain(); }));
}

AttributeQueue::~AttributeQueue() {
    if (request)
        request->Cancel(); // it reports nothing any more
}

void AttributeQueue::Add(std::unique_ptr<AttributeChange> change) {
    const auto last = std::ranges::find_if(stored, [&](const auto& other) { return other->HasSameTarget(*change); });
    if (last != stored.end()) {
        change->Follow(**last);
        (*last)->RemoveNote();
        stored.erase(last);
    }
    const auto waiting = std::ranges::find_if(changes.begin() + (request ? 1 : 0), changes.end(),
                                              [&](const auto& other) { return other->HasSameTarget(*change); });
    if (waiting != changes.end()) {
        change->Replace(**waiting);
        *waiting = std::move(change);
    } else {
        changes.push_back(std::move(change));
    }
    StoreNext();
}

void AttributeQueue::ExpectEnd() {
    isEnding = true;
    for (const auto& change : std::exchange(stored, {}))
        change->RemoveNote();
}

bool AttributeQueue::IsStoring(const DMDicomTreeElement& element, std::uint32_t tag) const {
    return std::ranges::any_of(
        changes, [&](const auto& change) { return change->GetAttribute().HasTag(tag) && change->IsFor(element); });
}

void AttributeQueue::Restore(DMDicomTreeElement& tree) {
    for (const auto& change : changes)
        for (DMDicomTreeElement* const element : tree.GetDescendants(change->GetKey().GetLevel()))
            if (change->IsFor(*element))
                change->Restore(*element);
}

void AttributeQueue::StoreNext() {
    if (request || changes.empty())
        return;
    AttributeChange& next = *changes.front();
    next.MarkAsSent();
    const auto current = request = std::make_shared<Request>(*this); // it may end at once
    try {
        DMPACSWorkflowProxy::Set(next.GetKey(), next.GetAttribute().GetTag(), next.GetAttribute().GetValue(), current,
                                 {&next.GetLocation(), nullptr, DMSelectionFilter()}, next.GetMerge());
    } catch (const DMException& exception) {
        current->OnError(exception, nullptr);
    }
}

void AttributeQueue::OnEnd(const DMException* failure) {
    auto change = std::move(changes.front());
    changes.pop_front();
    request.reset();
    pause = shortestPause;
    const auto newer = std::ranges::find_if(changes, [&](const auto& other) { return other->HasSameTarget(*change); });
    if (newer != changes.end() && !failure)
        (*newer)->Follow(*change);
    StoreNext();
    change->End(failure);
    const bool hasNewer = IsStoring(change->GetKey(), change->GetAttribute().GetTag());
    if (!failure && !hasNewer && change->looks == 0 && change->GetAttribute().HasTag(tag::GraphAttribute))
        LookAgainLater(std::move(change));
    else
        change->RemoveNote();
}

void AttributeQueue::LookAgainLater(std::unique_ptr<AttributeChange> change) {
    if (++change->looks > mostLooks)
        return change->RemoveNote();
    const auto older = std::ranges::find_if(stored, [&](const auto& other) { return other->HasSameTarget(*change); });
    if (older != stored.end()) {
        (*older)->RemoveNote();
        stored.erase(older);
    }
    stored.push_back(std::move(change));
    nextLook.start(timeUntilNextLook); // when the user rests
}

void AttributeQueue::LookAgain() {
    for (auto& change : std::exchange(stored, {}))
        if (IsStoring(change->GetKey(), change->GetAttribute().GetTag())) // which looks at it as well
            change->RemoveNote();
        else
            changes.push_back(std::move(change));
    StoreNext();
}

// Perhaps the archive has just been started anew. Others have their turn meanwhile.
void AttributeQueue::PutOff() {
    auto change = std::move(changes.front());
    changes.pop_front();
    request.reset();
    const auto newer = std::ranges::find_if(changes, [&](const auto& other) { return other->HasSameTarget(*change); });
    if (newer != changes.end())
        (*newer)->Replace(*change);
    else if (change->looks == 0)
        changes.push_back(std::move(change));
    else
        LookAgainLater(std::move(change));
    nextTry.start(isEnding ? shortestPause : pause);
    pause = std::min(2 * pause, longestPause);
}

std::vector<std::string> AttributeQueue::DescribeWaiting() const {
    std::vector<std::string> descriptions;
    for (const auto& change : changes)
        if (change->looks == 0)
            descriptions.push_back(change->GetDescription());
    return descriptions;
}

// A line for each change that is as old and that the user believes to be stored.
std::string AttributeQueue::TakeNewsOfDelay(std::chrono::steady_clock::duration age) {
    std::string news;
    for (const auto& change : changes)
        if (!isEnding && change->looks == 0 && change->GetAge() >= age && !std::exchange(change->isDelayTold, true))
            news += "\n" + change->GetDescription();
    return news;
}
