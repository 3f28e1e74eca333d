#pragma once

#include "LumedraInfrastructure/Values/DMVectorManager.h"

#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class AttributeChange;
class AttributeQueue;
class DMArchiveLocation;
class DMDicomTreeElement;
class DMException;
class DMPACSProfile;
class OperationListener;

// Stores values in archives while the user goes on, for each archive one after the other and in their order. A newer
// value takes the place of one that still waits for the same element and tag. Only Finish ends it. Whatever cannot be
// stored is told to the user, and so is an image that was moved to another patient; what an archive cannot take at the
// moment is tried again, also by the next session. For the user-interface thread.
class AttributeWriter {
public:
    // Null: the archive has it. Of annotations this may be told again, as others may have changed them since.
    using Done = std::function<void(const DMException*)>;

    explicit AttributeWriter(OperationListener& listener); // which tells the user
    ~AttributeWriter();
    AttributeWriter(const AttributeWriter&) = delete;
    AttributeWriter& operator=(const AttributeWriter&) = delete;

    // The element gets the value when the archive has it, unless it is deleted meanwhile. False when the location of
    // the profile can only be read, which the user has been told.
    //
    // It replaces no newer value of others: the element gets theirs then, and the user is told. For this it takes the
    // former value where the element has the new one already. Annotations are merged with those that the archive has by
    // then, which then are the element's, too. Their text names the change, and known are all records that the user has
    // read or written: see AnnotationsMerge.
    bool Store(DMDicomTreeElement& element, std::uint32_t tag, const std::string& value, const DMPACSProfile& profile,
               Done done = {}, std::optional<std::string> known = {});
    bool IsStoring(const DMDicomTreeElement& element, std::uint32_t tag) const {
        return GetValueToStore(element, tag).has_value();
    }
    std::optional<std::string> GetValueToStore(const DMDicomTreeElement& element, std::uint32_t tag) const;

    // Elements that have come anew from this archive get what it is still to store: the user has seen it there before,
    // and would overwrite it with his next change. What the archive then refuses they lose again.
    void Restore(DMDicomTreeElement& tree, const DMArchiveLocation& location);

    bool IsIdle() const { return DescribeWaiting().empty(); }
    std::vector<std::string> DescribeWaiting() const; // a line for each value

    // For the start of the program: goes on with what the last session could not store, however it ended. What others
    // have changed meanwhile is not overwritten, and what waits for an archive that has been removed is given up; the
    // user is told.
    void GoOnWithLastSession(const DMVectorManager<DMArchiveLocation>& locations);
    // Whenever locations have changed: an archive that has moved gets what waits for it where its name leads by now.
    // One that has been removed may come back at another address, which is for the next session to decide.
    void FollowArchives(const DMVectorManager<DMArchiveLocation>& locations);
    // For its end. Waits at most that long, with the user, who may give it up. Hands back what the archive has not
    // confirmed, which is left for the next session. What the disk has no room for is lost, which the user is told.
    std::vector<std::string> Finish(std::chrono::milliseconds limit);

private:
    AttributeQueue& GetQueue(const DMArchiveLocation& location);
    void GoOnWith(std::unique_ptr<AttributeChange> change, const DMArchiveLocation& archive);
    std::vector<std::string> KeepForNextSession();
    void GiveUp(const std::deque<std::unique_ptr<AttributeChange>>& homeless); // whose archive has been removed

    OperationListener& listener;
    std::vector<std::unique_ptr<AttributeQueue>> queues; // one for each archive that has got something
};
