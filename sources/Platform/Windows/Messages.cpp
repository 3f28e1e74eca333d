#include "Platform/Windows/Messages.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Windows/UserInterfaceThread.h"

#include <stop_token>

namespace platform {

// What handles share with their receiver, and what is left of it afterwards.
class MessageEndpoint {
public:
    explicit MessageEndpoint(MessageReceiver& receiver) : receiver(receiver) {}

    void End() { gone.request_stop(); }
    bool IsAlive() const { return !gone.stop_requested(); }
    std::stop_token GetEnd() const { return gone.get_token(); }

    // On the user-interface thread, where receivers also end.
    std::intptr_t Deliver(const Message& message) { return IsAlive() ? receiver.OnMessage(message) : 0; }

private:
    MessageReceiver& receiver;
    std::stop_source gone;
};

bool WindowHandle::IsWindow() const {
    return endpoint && endpoint->IsAlive();
}

MessageReceiver::MessageReceiver() : endpoint(std::make_shared<MessageEndpoint>(*this)) {}

MessageReceiver::~MessageReceiver() {
    endpoint->End();
}

bool PostMessage(const WindowHandle& receiver, unsigned id, std::uintptr_t wParam, std::intptr_t lParam) {
    if (!receiver.IsWindow())
        return false;
    PostToUserInterfaceThread(
        [endpoint = receiver.endpoint, message = Message{id, wParam, lParam}] { endpoint->Deliver(message); });
    return true;
}

bool PostMessage(const WindowHandle& receiver, unsigned id, std::shared_ptr<void> payload, std::intptr_t lParam) {
    if (!receiver.IsWindow())
        return false;
    PostToUserInterfaceThread([endpoint = receiver.endpoint, id, payload = std::move(payload), lParam] {
        endpoint->Deliver({id, reinterpret_cast<std::uintptr_t>(payload.get()), lParam});
    });
    return true;
}

std::intptr_t SendMessage(const WindowHandle& receiver, unsigned id, std::uintptr_t wParam, std::intptr_t lParam) {
    if (!receiver.IsWindow())
        return 0;
    const auto endpoint = receiver.endpoint;
    const Message message{id, wParam, lParam};
    if (IsUserInterfaceThread())
        return endpoint->Deliver(message);

    // A handler that fails is the window's affair, not the sender's.
    std::intptr_t answer = 0;
    RunOnUserInterfaceThread([&] { RunGuarded([&] { answer = endpoint->Deliver(message); }); }, endpoint->GetEnd());
    return answer;
}

} // namespace platform
