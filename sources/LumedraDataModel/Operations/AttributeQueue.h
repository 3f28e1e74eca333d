#pragma once

#include "LumedraDataModel/Operations/AttributeChange.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <QTimer>

#include <deque>

class OperationListener;

// The changes that one archive is to get, one after the other. What it cannot store at the moment is tried again; those
// of other elements have their turn meanwhile. For the user-interface thread.
class AttributeQueue {
public:
    AttributeQueue(const DMArchiveLocation& archive, OperationListener& listener); // which tells the user
    ~AttributeQueue();
    AttributeQueue(const AttributeQueue&) = delete;
    AttributeQueue& operator=(const AttributeQueue&) = delete;

    bool IsOf(const DMArchiveLocation& location) const { return archive.IsSameArchive(location); }
    bool IsIdle() const { return changes.empty(); }
    void Add(std::shared_ptr<AttributeChange> change); // in place of an older one that was never sent
    std::vector<std::string> DescribeWaiting() const;  // a line for each
    std::optional<std::string> GetValueToStore(const DMDicomTreeElement& element, std::uint32_t tag) const;
    void Restore(DMDicomTreeElement& tree); // see AttributeWriter
    void ExpectEnd();                       // tries it once more, and tells no delay any more

private:
    using Changes = std::deque<std::shared_ptr<AttributeChange>>;
    class Request;

    void StoreNext();
    void OnAnswer();
    void OnFailure(const DMException& reason);
    void OnEnd(const DMException* failure); // of the first change
    void PutOff(bool isArchiveSilent);      // the same
    std::string TakeNewsOfDelay(std::chrono::steady_clock::duration age);

    const DMArchiveLocation archive;
    OperationListener& listener;
    Changes changes;
    std::shared_ptr<Request> request; // that carries the first one
    QTimer nextTry;
    Changes unstored; // the archive has no service for these: they last as long as the session
    bool isLackTold = false;
};
