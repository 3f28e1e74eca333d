#pragma once

#include <cstdint>
#include <memory>

namespace platform {

struct Message {
    unsigned id = 0;
    std::uintptr_t wParam = 0;
    std::intptr_t lParam = 0;

    // The object that was posted with the message. It is deleted after the handler has returned.
    template <class Type>
    Type& Payload() const {
        return *reinterpret_cast<Type*>(wParam);
    }
};

class MessageReceiver;
class MessageEndpoint;

// Names a window, or another object of the user-interface thread, that takes numbered messages. Any thread may keep,
// copy and use it, also after the receiver has gone; it then simply reaches nobody.
class WindowHandle {
public:
    WindowHandle() = default;

    bool IsWindow() const; // the receiver still exists
    bool operator==(const WindowHandle&) const = default;

private:
    friend class MessageReceiver;
    friend bool PostMessage(const WindowHandle&, unsigned, std::uintptr_t, std::intptr_t);
    friend bool PostMessage(const WindowHandle&, unsigned, std::shared_ptr<void>, std::intptr_t);
    friend std::intptr_t SendMessage(const WindowHandle&, unsigned, std::uintptr_t, std::intptr_t);
    explicit WindowHandle(std::shared_ptr<MessageEndpoint> target) : endpoint(std::move(target)) {}

    std::shared_ptr<MessageEndpoint> endpoint;
};

// Base of everything that takes numbered messages. Made and destroyed on the user-interface thread.
class MessageReceiver {
public:
    MessageReceiver();
    virtual ~MessageReceiver();
    MessageReceiver(const MessageReceiver&) = delete;
    MessageReceiver& operator=(const MessageReceiver&) = delete;

    WindowHandle GetHandle() const { return WindowHandle(endpoint); }

protected:
    friend class MessageEndpoint;
    // Called on the user-interface thread, in the order of posting per sending thread.
    virtual std::intptr_t OnMessage(const Message& message) = 0;

private:
    std::shared_ptr<MessageEndpoint> endpoint;
};

// Returns at once; false when there is no receiver any more.
bool PostMessage(const WindowHandle& receiver, unsigned id, std::uintptr_t wParam = 0, std::intptr_t lParam = 0);

// Gives the message an object of its own, made with std::make_unique: wParam points to it, and it is deleted when the
// message has been handled or can no longer be.
bool PostMessage(const WindowHandle& receiver, unsigned id, std::shared_ptr<void> payload, std::intptr_t lParam = 0);

// Waits until the message has been handled and returns the handler's answer; 0 when the receiver is or goes away.
std::intptr_t SendMessage(const WindowHandle& receiver, unsigned id, std::uintptr_t wParam = 0,
                          std::intptr_t lParam = 0);

} // namespace platform
