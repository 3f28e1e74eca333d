#pragma once

#include "Platform/Windows/WeakPointer.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>

class DMDicomObserver;
class DMDicomTreeElement;

// What a request to the task pools is about and who hears of it. The element may be deleted before the request ends.
class DMDicomMessenger {
public:
    // Throws when there is no observer. Requests that are not about an element have none.
    DMDicomMessenger(DMDicomTreeElement* sourceElement, std::shared_ptr<DMDicomObserver> observer);
    virtual ~DMDicomMessenger() = default;

    // For the user-interface thread, which owns the tree.
    const platform::WeakPointer<DMDicomTreeElement>& GetSourceElement() const { return sourceElement; }
    DMDicomObserver& GetObserver() const { return *observer; }
    // Stopped when the operation is cancelled to which this request belongs. Its observer may have another one by then.
    const std::stop_token& GetStopToken() const { return stop; }

private:
    platform::WeakPointer<DMDicomTreeElement> sourceElement;
    std::shared_ptr<DMDicomObserver> observer;
    std::stop_token stop;
};

// Sets an attribute of the element.
class DMMessengerSet : public DMDicomMessenger {
public:
    // Makes the value from the one that the archive has by then; none when that may stay. Called on a thread of the
    // task pools.
    using Merge = std::function<std::optional<std::string>(const std::string& present)>;

    DMMessengerSet(DMDicomTreeElement* element, std::shared_ptr<DMDicomObserver> observer, std::uint32_t tag,
                   std::string value, Merge merge = {})
        : DMDicomMessenger(element, std::move(observer)), tag(tag), value(std::move(value)), merge(std::move(merge)) {}

    const std::uint32_t tag;
    const std::string value;
    const Merge merge; // null: the value is stored as it is
};

// Copies the element to another archive.
class DMMessengerCMove : public DMDicomMessenger {
public:
    DMMessengerCMove(DMDicomTreeElement* element, std::shared_ptr<DMDicomObserver> observer,
                     std::string destinationAeTitle)
        : DMDicomMessenger(element, std::move(observer)), destinationAeTitle(std::move(destinationAeTitle)) {}

    const std::string destinationAeTitle;
};

// Sends the element's data set to an archive.
class DMMessengerCStore : public DMDicomMessenger {
public:
    DMMessengerCStore(DMDicomTreeElement* element, std::shared_ptr<DMDicomObserver> observer, bool releaseAfterwards)
        : DMDicomMessenger(element, std::move(observer)), releaseAfterwards(releaseAfterwards) {}

    const bool releaseAfterwards;
};

// Deletes the element from its archive.
class DMMessengerDelete : public DMDicomMessenger {
public:
    using DMDicomMessenger::DMDicomMessenger;
};
