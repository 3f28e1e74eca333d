#pragma once

#include "LumedraDataModel/Operations/AttributeChange.h"

#include <QTimer>

#include <deque>
#include <set>
#include <string>
#include <utility>

class DMErrorCode;
class OperationListener;

// The changes that one archive is to get, one after the other. Those of one element keep their order. What the archive
// cannot store at the moment gets a pause and holds up no others; when the archive itself does not answer, all wait.
// For the user-interface thread.
class AttributeQueue {
public:
    using Changes = std::deque<std::unique_ptr<AttributeChange>>;

    AttributeQueue(const DMArchiveLocation& location, OperationListener& listener); // which tells the user
    ~AttributeQueue();
    AttributeQueue(const AttributeQueue&) = delete;
    AttributeQueue& operator=(const AttributeQueue&) = delete;

    const DMArchiveLocation& GetArchive() const { return archive; }
    bool IsOf(const DMArchiveLocation& location) const { return archive.IsSameArchive(location); }
    void Add(std::unique_ptr<AttributeChange> change); // in place of an older one that still waits
    // Those that another archive is to get, in their order. This one may have got the first already.
    Changes TakeOut(const std::function<bool(const AttributeChange&)>& isForAnother);
    // As the list of archives has it by now, perhaps under another name. Null when it has been removed: the queue goes
    // on, but nothing is promised any more, and nobody waits for it in the end.
    void Follow(const DMArchiveLocation* present);
    std::vector<std::string> DescribeWaiting() const; // a line for each
    std::vector<std::string> DescribeUnkept();        // of them: the next session would not find these on disk
    bool IsStoring(const DMDicomTreeElement& element, std::uint32_t tag) const {
        return GetValueToStore(element, tag).has_value();
    }
    std::optional<std::string> GetValueToStore(const DMDicomTreeElement& element, std::uint32_t tag) const;
    void Restore(DMDicomTreeElement& tree); // see AttributeWriter
    // What still waits gets a last chance. The user need not be told any more that something takes longer.
    void ExpectEnd();
    bool IsWorthWaiting() const; // then. A study that is still to come to an archive does not come in a moment.

private:
    using Clock = std::chrono::steady_clock;
    class Request;

    void StoreNext();
    std::vector<AttributeChange*> GetFirstOfEachElement() const; // the others have to wait for these
    void WaitForNext();
    void OnEnd(const DMException* failure);                 // of the change that was sent
    void PutOff(const DMErrorCode& reason);                 // the same
    void EndMarks(const DMException& reason);               // all of them: the archive has no service for any
    bool LacksService(const AttributeChange& change) const; // as far as is known
    bool IsHopeless(const AttributeChange& change) const;   // the user knows that it will not be stored
    bool IsExpected(const AttributeChange& change) const;   // the user believes that it will be
    std::string DescribePromisedMarks() const;
    std::unique_ptr<AttributeChange> TakeSent();
    Changes::iterator FindWaiting(const AttributeChange& change);     // for the same target
    static void TakePlace(AttributeChange& change, Changes& earlier); // of the one for the same target
    void LookAgainLater(std::unique_ptr<AttributeChange> change);
    void LookAfterCalibration(AttributeChange& annotations);
    void WaitForNextLook();
    void LookAgain();
    std::string TakeNewsOfDelay(Clock::duration age);

    DMArchiveLocation archive;
    OperationListener& listener;
    Changes changes;
    AttributeChange* sent = nullptr;  // one of them
    std::shared_ptr<Request> request; // that carries it
    QTimer nextTry;
    Clock::time_point pauseEnd; // of the archive
    int silences = 0;           // since it has last answered
    bool isEnding = false;
    bool isRemoved = false;
    bool isLackTold = false;                       // that the archive stores no marks
    std::optional<bool> storesMarks, storesValues; // such as "Diagnosed"; none: it has not shown it yet
    // The user knows that images of these studies, told by their UIDs, belong to these patients by now.

    Changes unstored; // the archive has no service for these marks: they last as long as the session
    Changes stored;   // some time ago
    QTimer nextLook;
};
