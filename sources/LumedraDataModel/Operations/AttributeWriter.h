#pragma once

#include "LumedraInfrastructure/Values/DMVectorManager.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class AttributeQueue;
class DMArchiveLocation;
class DMDicomTreeElement;
class DMException;
class DMPACSProfile;
class OperationListener;

// Stores values in archives while the user goes on, for each archive one after the other and in their order. Whatever
// cannot be stored is told to the user; what an archive cannot take at the moment is tried again, also by the next
// session. For the user-interface thread.
class AttributeWriter {
public:
    using Done = std::function<void(const DMException* failure)>; // null: the archive has it

    explicit AttributeWriter(OperationListener& listener); // which tells the user
    ~AttributeWriter();
    AttributeWriter(const AttributeWriter&) = delete;
    AttributeWriter& operator=(const AttributeWriter&) = delete;

    // The element gets the value when the archive has it, unless it is deleted meanwhile. False when the location of
    // the profile can only be read, which the user has been told. When a newer value replaces this one before it is
    // sent, nobody hears of its end.
    //
    // Of an image it replaces no newer value of others: the element gets theirs then, and the user is told. For this it
    // takes the known value where the element has the new one already. Annotations are merged with those that the
    // archive has by then.
    bool Store(DMDicomTreeElement& element, std::uint32_t tag, const std::string& value, const DMPACSProfile& profile,
               Done done = {}, std::optional<std::string> known = {});
    bool IsStoring(const DMDicomTreeElement& element, std::uint32_t tag) const {
        return GetValueToStore(element, tag).has_value();
    }
    std::optional<std::string> GetValueToStore(const DMDicomTreeElement& element, std::uint32_t tag) const;

    // Elements that have come anew from this archive get what it is still to store, and what it cannot store: the user
    // has seen it there before. What the archive then refuses they lose again.
    void Restore(DMDicomTreeElement& tree, const DMArchiveLocation& location);

    bool IsIdle() const;
    std::vector<std::string> DescribeWaiting() const; // a line for each value

    // For the start of the program: goes on with what the last session could not store, however it ended. What waits
    // for an archive that has been removed is given up, which the user is told.
    void GoOnWithLastSession(const DMVectorManager<DMArchiveLocation>& locations);
    // For its end. Waits at most that long, with the user, who may give it up. Hands back what the archives have not
    // confirmed, which is left for the next session.
    std::vector<std::string> Finish(std::chrono::milliseconds limit);

private:
    AttributeQueue& GetQueue(const DMArchiveLocation& location);

    OperationListener& listener;
    std::vector<std::unique_ptr<AttributeQueue>> queues; // one for each archive that has got something
};
