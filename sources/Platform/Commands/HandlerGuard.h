#pragma once

#include <exception>
#include <functional>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>

namespace platform {

// Told of every exception that leaves a handler of a command, message or event. It logs it and returns the text that
// the user gets to see; the program then goes on. No text: the program ends. Without a reporter every exception ends
// it.
using ExceptionReporter = std::function<std::optional<std::string>(const std::exception&)>;

// Returns the reporter that was in place.
ExceptionReporter SetExceptionReporter(ExceptionReporter reporter);

// Runs a handler on the user-interface thread. False when an exception left it, which has then been dealt with.
bool RunGuarded(const std::function<void()>& handler);

// The same for handlers that Qt calls: connect(button, &QPushButton::clicked, this, Guarded([this] { Browse(); }));
template <class Handler>
auto Guarded(Handler handler) {
    return [handler = std::move(handler)]<class... Arguments>(
        Arguments && ... arguments) requires std::is_invocable_v<const Handler&, Arguments...> {
        RunGuarded([&] { handler(std::forward<Arguments>(arguments)...); });
    };
}

// What ended the message loop, or null. Taking it forgets it.
std::exception_ptr TakeFatalException();

} // namespace platform
