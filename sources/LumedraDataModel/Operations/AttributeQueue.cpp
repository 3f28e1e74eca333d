#include "LumedraDataModel/Operations/AttributeQueue.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Commands/HandlerGuard.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

#include <map>
#include <set>

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::seconds shortestPause = 3s, longestPause = 1min;

// Before it is tried again, after it has failed that often
std::chrono::seconds GetPause(int failures) {
    return std::min(longestPause, shortestPause * (1 << std::clamp(failures - 1, 0, 10)));
}

// Quality control takes an image away for some moments while it changes it. What has moved to another archive is tried
// for days: it may get its studies later.
constexpr int mostTimesMissing = 4;

// Another reader, whom the archive answers much later, may overwrite annotations that he has not seen. A device that
// sends its images once more takes them away, and the calibration. So they are looked at again, ever more seldom, and
// stored where they are lost.
constexpr std::chrono::seconds shortestTimeUntilNextLook = 10s, longestTimeUntilNextLook = 1h;
constexpr auto timeOfDevices = 24h; // after which none sends anything once more

constexpr auto silentTime = 2min; // for an archive that is there, but cannot store anything at the moment

// It is not there or has no time for anybody.
bool IsAboutArchive(const DMErrorCode& code) {
    return code == DMDicomErrorCode::ARCHIVE_NOT_FOUND || code == DMDicomErrorCode::ARCHIVE_TIMEOUT;
}

} // namespace

// A change on its way
class AttributeQueue::Request : public DMLumedraDocObserver {
public:
    explicit Request(AttributeQueue& queue) : DMLumedraDocObserver(&queue.listener), queue(queue) {
        StartOperation(OperationType::SetAttributes);
    }

    void OnResult(DMDicomTreeElement*) override {
        if (!queue.sent->HasGivenWay())
            return OnStored();
        const DMException reason(DMBasicErrorCode::FUNCTION_FAILED,
                                 "It has been changed by somebody else since you opened it, and stays so.");
        TellRefusal(reason, nullptr);
        queue.OnEnd(&reason);
    }
    void OnError(const DMException& exception, DMDicomTreeElement* element) override {
        const DMErrorCode& code = exception.GetErrorCode();
        if (queue.sent->GetLooks() > 0)
            return queue.PutOff(code);
        const bool isRefused = code == DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT;
        if (isRefused)
            NoteService(false);
        const bool isAbsent = code == DMDicomErrorCode::ARCHIVE_NOT_FOUND;
        const bool isHopeless = isRefused || (isAbsent && queue.LacksService(*queue.sent));
        if (queue.sent->IsMark() && isHopeless) {
            const std::string broken = queue.DescribePromisedMarks();
            if (!std::exchange(queue.isLackTold, true) || !broken.empty())
                TellLack(broken, exception, element);
            return queue.EndMarks(exception);
        }
        if (isHopeless || !IsWorthAnotherTry(code)) {
            TellRefusal(isHopeless && !isRefused ? DMException(code, DescribeLack()) : exception, element);
            return queue.OnEnd(&exception);
        }
        const bool isMissing = code == DMDicomErrorCode::OBJECT_NOT_FOUND && queue.sent->HasMovedLately();
        const DMException missing(code, "The archive has moved, and may get the study later.");
        if (const std::string news = queue.TakeNewsOfDelay(isAbsent ? 0min : silentTime); !news.empty())
            Tell((isAbsent ? "This will be stored as soon as the archive can be reached:"
                           : "The archive has not stored this yet. It is tried again:") +
                     news,
                 isMissing ? missing : exception, element);
        queue.PutOff(code);
    }

private:
    void NoteService(bool isThere) { (queue.sent->IsMark() ? queue.storesMarks : queue.storesValues) = isThere; }

    void OnStored() {
        NoteService(true);
        if (queue.sent->IsMark()) { // another archive has taken its place
            queue.isLackTold = false;
            queue.unstored.clear();
        }
        queue.OnEnd(nullptr);
    }

    // A refusal stays, all else may pass.
    bool IsWorthAnotherTry(const DMErrorCode& code) const {
        if (code == DMDicomErrorCode::OBJECT_NOT_FOUND)
            return ++queue.sent->timesMissing < mostTimesMissing || queue.sent->HasMovedLately();
        return IsAboutArchive(code) || code == DMDicomErrorCode::COMMAND_FAILED;
    }

    // Most makers' archives have no service for it.
    std::string DescribeLack() const { return queue.archive.GetName() + " keeps images and reports only."; }

    void TellLack(const std::string& broken, const DMException& reason, DMDicomTreeElement* element) {
        std::string text = DescribeLack() +
                           " What you draw, measure, calibrate or turn is gone when you end Lumedra. Print or "
                           "export the images on which you need it.";
        if (!broken.empty())
            text += "\n\nThis was to be stored later, and cannot be:" + broken;
        DMLumedraDocObserver::OnError(DMException(reason.GetErrorCode(), text), element);
    }

    void TellRefusal(const DMException& reason, DMDicomTreeElement* element) {
        Tell("The archive has not stored this change:\n" + queue.sent->GetDescription(queue.archive.GetName()), reason,
             element);
    }

    void Tell(const std::string& what, const DMException& reason, DMDicomTreeElement* element) {
        DMLumedraDocObserver::OnError(DMException(reason.GetErrorCode(), what + "\n\n" + reason.GetDescription()),
                                      element);
    }

    AttributeQueue& queue;
};

AttributeQueue::AttributeQueue(const DMArchiveLocation& location, OperationListener& listener)
    : archive(location), listener(listener) {
    nextTry.setSingleShot(true);
    QObject::connect(&nextTry, &QTimer::timeout, &nextTry, platform::Guarded([this] { StoreNext(); }));
    nextLook.setSingleShot(true);
    QObject::connect(&nextLook, &QTimer::timeout, &nextLook, platform::Guarded([this] { LookAgain(); }));
}

AttributeQueue::~AttributeQueue() {
    if (request)
        request->Cancel(); // it reports nothing any more
    for (const auto& change : changes)
        if (IsHopeless(*change))
            change->RemoveNote();
}

void AttributeQueue::Add(std::unique_ptr<AttributeChange> change) {
    TakePlace(*change, stored);
    TakePlace(*change, unstored);
    if (const auto waiting = FindWaiting(*change); waiting != changes.end()) {
        change->Replace(**waiting);
        *waiting = std::move(change);
    } else {
        changes.push_back(std::move(change));
    }
    pauseEnd = {}; // perhaps the archive is there again
    StoreNext();
}

void AttributeQueue::TakePlace(AttributeChange& change, Changes& earlier) {
    const auto last = std::ranges::find_if(earlier, [&](const auto& other) { return other->HasSameTarget(change); });
    if (last == earlier.end())
        return;
    change.Follow(**last);
    (*last)->RemoveNote();
    earlier.erase(last);
}

AttributeQueue::Changes AttributeQueue::TakeOut(const std::function<bool(const AttributeChange&)>& isForAnother) {
    if (sent && isForAnother(*sent)) {
        std::exchange(request, nullptr)->Cancel();
        sent = nullptr;
    }
    Changes taken;
    for (Changes* const list : {&stored, &changes}) { // the older ones first
        const auto staying = [&](const auto& change) { return !isForAnother(*change); };
        const auto others = std::stable_partition(list->begin(), list->end(), staying);
        std::move(others, list->end(), std::back_inserter(taken));
        list->erase(others, list->end());
    }
    StoreNext();
    return taken;
}

void AttributeQueue::Follow(const DMArchiveLocation* present) {
    isRemoved = !present;
    if (present)
        archive = *present;
}

AttributeQueue::Changes::iterator AttributeQueue::FindWaiting(const AttributeChange& change) {
    return std::ranges::find_if(changes,
                                [&](const auto& other) { return other.get() != sent && other->HasSameTarget(change); });
}

void AttributeQueue::ExpectEnd() {
    isEnding = true;
    pauseEnd = {};
    for (const auto& change : changes) {
        change->pauseEnd = {};
        if (change->HasMovedLately())
            change->timesMissing = 0;
    }
    StoreNext();
}

std::optional<std::string> AttributeQueue::GetValueToStore(const DMDicomTreeElement& element, std::uint32_t tag) const {
    std::optional<std::string> newest;
    for (const auto& change : changes)
        if (change->GetAttribute().HasTag(tag) && change->IsFor(element) && !change->GivesWay())
            newest = change->GetAttribute().GetValue();
    return newest;
}

void AttributeQueue::Restore(DMDicomTreeElement& tree) {
    std::multimap<AttributeChange::Place, AttributeChange*> known;
    for (const Changes* const list : {&unstored, &changes})
        for (const auto& change : *list)
            if (!change->GivesWay())
                known.emplace(AttributeChange::GetPlace(change->GetKey()), change.get());
    std::set<int> levels;
    for (const auto& [place, change] : known)
        levels.insert(place.first);
    for (const int level : levels)
        for (DMDicomTreeElement* const element : tree.GetDescendants(level)) {
            const auto [first, last] = known.equal_range(AttributeChange::GetPlace(*element));
            std::for_each(first, last, [&](const auto& change) { change.second->Restore(*element); });
        }
}

void AttributeQueue::StoreNext() {
    if (request)
        return;
    const auto now = Clock::now();
    auto due = GetFirstOfEachElement();
    std::erase_if(due, [&](const auto* change) { return std::max(change->pauseEnd, pauseEnd) > now; });
    if (due.empty())
        return WaitForNext();
    sent = *std::ranges::min_element(
        due, {}, [](const auto* change) { return std::pair(change->GetLooks() > 0, change->failures); });
    sent->MarkAsSent();
    const auto current = request = std::make_shared<Request>(*this); // it may end at once
    try {
        DMPACSWorkflowProxy::Set(sent->GetKey(), sent->GetAttribute().GetTag(), sent->GetAttribute().GetValue(),
                                 current, {&sent->GetLocation(), nullptr, DMSelectionFilter()}, sent->GetMerge());
    } catch (const DMException& exception) {
        current->OnError(exception, nullptr);
    }
}

std::vector<AttributeChange*> AttributeQueue::GetFirstOfEachElement() const {
    std::vector<AttributeChange*> first;
    std::set<AttributeChange::Place> places;
    for (const auto& change : changes)
        if (places.insert(AttributeChange::GetPlace(change->GetKey())).second)
            first.push_back(change.get());
    return first;
}

void AttributeQueue::WaitForNext() {
    const auto waiting = GetFirstOfEachElement();
    if (waiting.empty())
        return;
    const auto* const next = *std::ranges::min_element(waiting, {}, &AttributeChange::pauseEnd);
    const auto pause = std::max(next->pauseEnd, pauseEnd) - Clock::now();
    nextTry.start(std::max(0ms, std::chrono::ceil<std::chrono::milliseconds>(pause)));
}

std::unique_ptr<AttributeChange> AttributeQueue::TakeSent() {
    const auto place = std::ranges::find(changes, std::exchange(sent, nullptr), &std::unique_ptr<AttributeChange>::get);
    auto change = std::move(*place);
    changes.erase(place);
    return change;
}

void AttributeQueue::OnEnd(const DMException* failure) {
    auto change = TakeSent();
    request.reset();
    pauseEnd = {};
    silences = 0;
    const auto newer = FindWaiting(*change);
    if (newer != changes.end() && !failure)
        (*newer)->Follow(*change);
    StoreNext();
    change->End(failure, IsStoring(change->GetKey(), tag::PixPm));
    const bool hasNewer = IsStoring(change->GetKey(), change->GetAttribute().GetTag());
    if (!failure && !hasNewer && change->CanBeLost())
        LookAgainLater(std::move(change));
    else
        change->RemoveNote();
}

void AttributeQueue::EndMarks(const DMException& reason) {
    request.reset();
    sent = nullptr;
    for (auto& mark : TakeOut([](const auto& change) { return change.IsMark() && change.GetLooks() == 0; })) {
        mark->RemoveNote();
        TakePlace(*mark, unstored);
        unstored.push_back(std::move(mark));
        unstored.back()->TellEnd(&reason);
    }
}

void AttributeQueue::PutOff(const DMErrorCode& reason) {
    request.reset();
    ++sent->failures;
    silences = IsAboutArchive(reason) ? silences + 1 : 0;
    for (const auto& change : changes)
        if (!change->Keep()) // there may be room on the disk by now
            break;
    if (silences > 0)
        pauseEnd = Clock::now() + GetPause(isEnding ? 1 : silences);
    else
        sent->pauseEnd = Clock::now() + GetPause(isEnding ? 1 : sent->failures);
    if (FindWaiting(*sent) != changes.end()) {
        const auto older = TakeSent();
        (*FindWaiting(*older))->Replace(*older);
    } else if (sent->GetLooks() > 0) {
        LookAgainLater(TakeSent());
    }
    sent = nullptr;
    WaitForNext();
}

void AttributeQueue::LookAgainLater(std::unique_ptr<AttributeChange> change) {
    change->CountLook();
    const auto age = change->GetTimeSinceStored();
    if (age > timeOfDevices)
        return change->RemoveNote();
    const auto older = std::ranges::find_if(stored, [&](const auto& other) { return other->HasSameTarget(*change); });
    if (older != stored.end()) {
        (*older)->RemoveNote();
        stored.erase(older);
    }
    change->pauseEnd =
        Clock::now() + std::clamp<Clock::duration>(age, shortestTimeUntilNextLook, longestTimeUntilNextLook);
    for (const auto& other : stored) // a length that comes back long before its calibration is a wrong one
        if (other->IsFor(change->GetKey()))
            other->pauseEnd = change->pauseEnd = std::min(other->pauseEnd, change->pauseEnd);
    AttributeChange& added = *change;
    stored.insert(added.GetAttribute().HasTag(tag::PixPm) ? stored.begin() : stored.end(), std::move(change));
    LookAfterCalibration(added);
    WaitForNextLook();
}

// Of annotations that are looked at again: the workstation where the image was calibrated may be off, or look much
// later.
void AttributeQueue::LookAfterCalibration(AttributeChange& annotations) {
    const auto isItsCalibration = [&](const auto& other) {
        return other->GetAttribute().HasTag(tag::PixPm) && other->IsFor(annotations.GetKey());
    };
    if (std::ranges::any_of(stored, isItsCalibration) || IsStoring(annotations.GetKey(), tag::PixPm))
        return;
    if (auto calibration = annotations.MakeCalibration())
        LookAgainLater(std::move(calibration));
}

void AttributeQueue::WaitForNextLook() {
    if (stored.empty())
        return;
    const auto& next = *std::ranges::min_element(stored, {}, [](const auto& change) { return change->pauseEnd; });
    nextLook.start(std::max(0ms, std::chrono::ceil<std::chrono::milliseconds>(next->pauseEnd - Clock::now())));
}

void AttributeQueue::LookAgain() {
    const auto now = Clock::now();
    for (auto& change : std::exchange(stored, {}))
        if (change->pauseEnd > now)
            stored.push_back(std::move(change));
        else if (IsStoring(change->GetKey(), change->GetAttribute().GetTag())) // which looks at it as well
            change->RemoveNote();
        else
            changes.push_back(std::move(change));
    WaitForNextLook();
    StoreNext();
}

// Those that lack one service mostly lack the other.
bool AttributeQueue::LacksService(const AttributeChange& change) const {
    const auto own = change.IsMark() ? storesMarks : storesValues;
    return !own.value_or(storesMarks.value_or(storesValues.value_or(true)));
}

bool AttributeQueue::IsHopeless(const AttributeChange& change) const {
    return isLackTold && change.IsMark() && !change.IsPromised();
}

bool AttributeQueue::IsExpected(const AttributeChange& change) const {
    return change.GetLooks() == 0 && !isRemoved && !IsHopeless(change);
}

bool AttributeQueue::IsWorthWaiting() const {
    const auto isStillToCome = [this](DMDicomTreeElement& element) {
        return std::ranges::any_of(changes, [&](const auto& change) {
            return change->timesMissing > 0 && change->HasMovedLately() && change->IsFor(element);
        });
    };
    return std::ranges::any_of(
        changes, [&](const auto& change) { return IsExpected(*change) && !isStillToCome(change->GetKey()); });
}

std::string AttributeQueue::DescribePromisedMarks() const {
    std::string lines;
    for (const auto& change : changes)
        if (change->IsMark() && change->IsPromised() && change->GetLooks() == 0)
            lines += "\n" + change->GetDescription(archive.GetName());
    return lines;
}

std::vector<std::string> AttributeQueue::DescribeWaiting() const {
    std::vector<std::string> descriptions;
    for (const auto& change : changes)
        if (IsExpected(*change))
            descriptions.push_back(change->GetDescription(archive.GetName()));
    return descriptions;
}

std::vector<std::string> AttributeQueue::DescribeUnkept() {
    std::vector<std::string> descriptions;
    for (const auto& change : changes)
        if (IsExpected(*change) && !change->Keep())
            descriptions.push_back(change->GetDescription(archive.GetName()));
    return descriptions;
}

// A line for each change that is as old.
std::string AttributeQueue::TakeNewsOfDelay(std::chrono::steady_clock::duration age) {
    std::string news;
    bool areKept = true;
    for (const auto& change : changes)
        if (!isEnding && IsExpected(*change) && change->GetAge() >= age && !std::exchange(change->isDelayTold, true)) {
            news += "\n" + change->GetDescription(archive.GetName());
            areKept &= change->Keep();
        }
    return areKept ? news
                   : news + "\n\nIt cannot be kept on your disk until then. Perhaps that is full. Make room before you "
                            "end Lumedra.";
}
