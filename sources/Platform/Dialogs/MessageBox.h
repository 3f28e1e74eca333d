#pragma once

#include <string>
#include <vector>

namespace platform {

enum class MessageBoxButtons { Ok, OkCancel, RetryCancel, YesNo, YesNoCancel };
enum class MessageBoxIcon { None, Error, Warning, Information, Question };

// Answers of message boxes and dialogs.
inline constexpr int IDOK = 1;
inline constexpr int IDCANCEL = 2;
inline constexpr int IDRETRY = 4;
inline constexpr int IDYES = 6;
inline constexpr int IDNO = 7;

int GetCautiousAnswer(MessageBoxButtons buttons); // when nobody answers

struct MessageBoxRequest {
    std::string text;
    MessageBoxButtons buttons = MessageBoxButtons::Ok;
    MessageBoxIcon icon = MessageBoxIcon::Warning;
    std::string caption;      // empty: the program's name
    bool defaultIsNo = false; // Enter answers No instead of the first button
};

// Shows the text and waits for the answer. May be called from any thread: the box itself always lives on the
// user-interface thread. Without a user interface the text goes to standard error and the answer is the cautious one.
int ShowMessageBox(const MessageBoxRequest& request);
int ShowMessageBox(const std::string& text, MessageBoxIcon icon = MessageBoxIcon::Warning);

// Replaces the boxes that a person sees, for tests: returns the answer.
class MessageBoxPresenter {
public:
    virtual ~MessageBoxPresenter() = default;
    virtual int Show(const MessageBoxRequest& request) = 0;
};

// Null brings the ordinary boxes back. Returns the presenter that was in place.
MessageBoxPresenter* SetMessageBoxPresenter(MessageBoxPresenter* presenter);

// For the user-interface thread while it does what no event may come between. Boxes that ask nothing wait, and are
// shown one after the other when this ends.
class DelayedMessageBoxes : public MessageBoxPresenter {
public:
    DelayedMessageBoxes() : previous(SetMessageBoxPresenter(this)) {}
    ~DelayedMessageBoxes() override;
    DelayedMessageBoxes(const DelayedMessageBoxes&) = delete;
    DelayedMessageBoxes& operator=(const DelayedMessageBoxes&) = delete;

private:
    int Show(const MessageBoxRequest& request) override;

    MessageBoxPresenter* const previous;
    std::vector<MessageBoxRequest> waiting;
};

} // namespace platform
