#pragma once

#include "Platform/Messages.h"

#include <QTimer>

#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class DMArchiveLocation;
class DMDicomTreeElement;
class DMException;
class DMPACSProfile;

// Stores values in archives while the user goes on, one after the other and in their order. A newer value takes the
// place of one that still waits for the same element and tag. Only Finish ends it. Whatever cannot be stored is told to
// the user; what an archive gets that cannot be reached is tried again. For the user-interface thread.
class AttributeWriter {
public:
    using Done = std::function<void(const DMException*)>; // null: the archive has it
    using Merge = std::function<std::string(const std::string& present)>;

    explicit AttributeWriter(platform::WindowHandle window); // which tells the user
    ~AttributeWriter();
    AttributeWriter(const AttributeWriter&) = delete;
    AttributeWriter& operator=(const AttributeWriter&) = delete;

    // The element gets the value when the archive has it, unless it is deleted meanwhile. False when the location of
    // the profile can only be read, which the user has been told.
    //
    // Where others may have changed the same value, merge makes what is stored, and what the element gets, from the one
    // that the archive has by then. That is empty when the archive does not tell it. Called on another thread.
    bool Store(DMDicomTreeElement& element, std::uint32_t tag, const std::string& value, const DMPACSProfile& profile,
               Done done = {}, Merge merge = {});

    // Elements that have come anew from this archive get what it is still to store: the user has seen it there before,
    // and would overwrite it with his next change. What the archive then refuses they lose again.
    void Restore(DMDicomTreeElement& tree, const DMArchiveLocation& location);

    bool IsIdle() const { return values.empty(); }
    std::vector<std::string> DescribeWaiting() const; // a line for each value

    // For the end of the program. Waits at most that long, with the user, who may give it up. Hands back what the
    // archive has not confirmed; that is forgotten.
    std::vector<std::string> Finish(std::chrono::milliseconds limit);

    // What a session that was killed has promised to store later: a line for each value, and never again.
    static std::vector<std::string> TakeBrokenPromises();

private:
    class Request;
    struct RestoredElement;
    struct Value;

    void StoreNext();
    void OnEnd(const DMException* failure); // of the first value
    void PutOff();                          // the first value
    void RememberPromises() const;

    const platform::WindowHandle window;
    std::deque<std::unique_ptr<Value>> values;
    std::shared_ptr<Request> request; // that carries the first one; null while an archive cannot be reached
    QTimer nextTry;
};
