#pragma once

#include "LumedraDataModel/AttributeChange.h"
#include "Platform/Messages.h"

#include <QTimer>

#include <deque>

// The changes that one archive is to get, one after the other and in their order. An archive that is not there, busy or
// full gets them later. For the user-interface thread.
class AttributeQueue {
public:
    using Changes = std::deque<std::unique_ptr<AttributeChange>>;

    AttributeQueue(const DMArchiveLocation& location, platform::WindowHandle window); // which tells the user
    ~AttributeQueue();
    AttributeQueue(const AttributeQueue&) = delete;
    AttributeQueue& operator=(const AttributeQueue&) = delete;

    bool IsOf(const DMArchiveLocation& location) const { return address == location.GetConnectionString(); }
    void Add(std::unique_ptr<AttributeChange> change); // in place of an older one that still waits
    std::vector<std::string> DescribeWaiting() const;  // a line for each
    bool IsStoring(const DMDicomTreeElement& element, std::uint32_t tag) const;
    void Restore(DMDicomTreeElement& tree); // see AttributeWriter
    // The user need not be told any more that something takes longer.
    void ExpectEnd();

private:
    class Request;

    void StoreNext();
    void OnEnd(const DMException* failure); // of the first change
    void PutOff();                          // the first change
    void LookAgainLater(std::unique_ptr<AttributeChange> change);
    void LookAgain();
    std::string TakeNewsOfDelay(std::chrono::steady_clock::duration age);

    static constexpr std::chrono::milliseconds shortestPause{3000};
    const std::string address;
    const platform::WindowHandle window;
    Changes changes;
    std::shared_ptr<Request> request; // that carries the first one; null while the archive gets a pause
    QTimer nextTry;
    std::chrono::milliseconds pause = shortestPause; // before it is asked again
    bool isEnding = false;
    bool isLackTold = false; // that the archive stores nothing of what is drawn on images

    Changes stored; // some time ago
    QTimer nextLook;
};
