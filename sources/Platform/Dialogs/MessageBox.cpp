#include "Platform/Dialogs/MessageBox.h"

#include "Platform/Dialogs/UnawaitedMessageBoxes.h"
#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/StayInFront.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/WaitCursor.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPointer>
#include <QScreen>

#include <atomic>
#include <cstdio>
#include <utility>

namespace platform {

namespace {

std::atomic<MessageBoxPresenter*> presenterInPlace = nullptr;

struct UnawaitedBox {
    QPointer<QMessageBox> box; // null when it is closed by now
    UnawaitedMessageBoxes::About subject;
};
std::vector<UnawaitedBox> unawaitedBoxes;

struct Button {
    int answer;
    QMessageBox::StandardButton button;
};

std::vector<Button> GetButtons(MessageBoxButtons buttons) {
    switch (buttons) {
    case MessageBoxButtons::Ok:
        return {{IDOK, QMessageBox::Ok}};
    case MessageBoxButtons::OkCancel:
        return {{IDOK, QMessageBox::Ok}, {IDCANCEL, QMessageBox::Cancel}};
    case MessageBoxButtons::RetryCancel:
        return {{IDRETRY, QMessageBox::Retry}, {IDCANCEL, QMessageBox::Cancel}};
    case MessageBoxButtons::YesNo:
        return {{IDYES, QMessageBox::Yes}, {IDNO, QMessageBox::No}};
    case MessageBoxButtons::YesNoCancel:
        return {{IDYES, QMessageBox::Yes}, {IDNO, QMessageBox::No}, {IDCANCEL, QMessageBox::Cancel}};
    }
    return {};
}

QMessageBox::Icon GetIcon(MessageBoxIcon icon) {
    switch (icon) {
    case MessageBoxIcon::None:
        return QMessageBox::NoIcon;
    case MessageBoxIcon::Error:
        return QMessageBox::Critical;
    case MessageBoxIcon::Warning:
        return QMessageBox::Warning;
    case MessageBoxIcon::Information:
        return QMessageBox::Information;
    case MessageBoxIcon::Question:
        return QMessageBox::Question;
    }
    return QMessageBox::NoIcon;
}

// A list of a thousand failures would push the buttons off the screen.
void SetText(QMessageBox& box, const QString& text) {
    constexpr int usualWidth = 400;
    const int room = box.screen()->availableGeometry().height() / 2;
    auto lines = text.split('\n');
    for (QString& line : lines)
        if (constexpr QChar leftToRight(0x200E); line.isRightToLeft()) // as it begins with a name in Arabic or Hebrew
            line.prepend(leftToRight);
    const auto getHeight = [&] {
        return box.fontMetrics().boundingRect(0, 0, usualWidth, 0, Qt::TextWordWrap, lines.join('\n')).height();
    };
    const auto all = lines.size();
    while (lines.size() > 1 && getHeight() > room)
        lines.resize(lines.size() / 2);
    if (lines.size() < all) {
        lines.append("...");
        box.setDetailedText(text);
    }
    box.setText(lines.join('\n'));
}

// What was typed before anybody can have read the text answers nothing, nor does the Ctrl+Enter of a command.
class EarlyKeys : public QObject {
public:
    explicit EarlyKeys(QMessageBox& box) : QObject(&box) {
        box.installEventFilter(this);
        for (QWidget* const widget : box.findChildren<QWidget*>()) // buttons take the key before the box does
            widget->installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Show)
            readFrom.setRemainingTime(QApplication::keyboardInputInterval());
        if (event->type() != QEvent::KeyPress)
            return false;
        const auto& key = static_cast<const QKeyEvent&>(*event);
        const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        return !readFrom.hasExpired() || (isEnter && key.modifiers() & ~Qt::KeypadModifier);
    }

    QDeadlineTimer readFrom;
};

void Fill(QMessageBox& box, const MessageBoxRequest& request, const std::vector<Button>& buttons,
          Qt::WindowModality modality) {
    box.setWindowModality(modality); // which takes back the flags of the window
    box.setWindowTitle(request.caption.empty() ? QApplication::applicationDisplayName()
                                               : QString::fromStdString(request.caption));
    box.setTextFormat(Qt::PlainText);
    box.setTextInteractionFlags(Qt::TextSelectableByMouse); // it may be the only copy of what the user has written
    SetText(box, QString::fromStdString(request.text));
    box.setIcon(GetIcon(request.icon));
    for (const Button& button : buttons)
        box.addButton(button.button);
    box.setDefaultButton(buttons.at(request.defaultIsNo ? 1 : 0).button);
    box.setWindowFlag(Qt::WindowStaysOnTopHint);
    new EarlyKeys(box);
}

int ShowToUser(const MessageBoxRequest& request) {
    const auto buttons = GetButtons(request.buttons);
    QMessageBox box(GetWindowInUse());
    Fill(box, request, buttons, Qt::ApplicationModal);

    const WaitCursorPause pause;
    const int pressed = box.exec();
    for (const Button& button : buttons) {
        if (button.button == pressed)
            return button.answer;
    }
    return GetCautiousAnswer(request.buttons);
}

int Present(MessageBoxPresenter* presenter, const MessageBoxRequest& request) {
    return presenter ? presenter->Show(request) : ShowToUser(request);
}

int AnswerWithoutUser(const MessageBoxRequest& request) {
    std::fprintf(stderr, "%s\n", request.text.c_str());
    return GetCautiousAnswer(request.buttons);
}

} // namespace

// Never IDOK where nothing is asked: nobody has read it.
int GetCautiousAnswer(MessageBoxButtons buttons) {
    return buttons == MessageBoxButtons::Ok ? IDCANCEL : GetButtons(buttons).back().answer;
}

int ShowMessageBox(const MessageBoxRequest& request) {
    int answer = 0;
    const bool shown = qobject_cast<QApplication*>(QCoreApplication::instance()) &&
                       RunOnUserInterfaceThread([&] { answer = Present(presenterInPlace, request); });
    return shown ? answer : AnswerWithoutUser(request);
}

int ShowMessageBox(const std::string& text, MessageBoxIcon icon) {
    return ShowMessageBox({.text = text, .icon = icon});
}

MessageBoxPresenter* SetMessageBoxPresenter(MessageBoxPresenter* presenter) {
    return presenterInPlace.exchange(presenter);
}

DelayedMessageBoxes::~DelayedMessageBoxes() {
    SetMessageBoxPresenter(previous);
    for (const auto& request : waiting)
        ShowMessageBox(request);
}

UnawaitedMessageBoxes::~UnawaitedMessageBoxes() {
    SetMessageBoxPresenter(previous);
    if (hasShownAny && !unawaitedBoxes.empty() && unawaitedBoxes.back().box)
        unawaitedBoxes.back().box->activateWindow();
}

void UnawaitedMessageBoxes::CloseAll() {
    for (const About subject : {About::Program, About::ShownImages})
        CloseAll(subject);
}

void UnawaitedMessageBoxes::CloseAll(About subject) {
    for (const auto& [box, ownSubject] : std::vector(unawaitedBoxes))
        if (box && ownSubject == subject)
            box->close();
    std::erase_if(unawaitedBoxes, [=](const UnawaitedBox& closed) { return !closed.box || closed.subject == subject; });
}

bool UnawaitedMessageBoxes::IsForUser() const {
    const auto* const outer = dynamic_cast<const UnawaitedMessageBoxes*>(previous);
    return outer ? outer->IsForUser() : !previous;
}

int UnawaitedMessageBoxes::Show(const MessageBoxRequest& request) {
    if (!IsForUser() || request.buttons != MessageBoxButtons::Ok)
        return Present(previous, request);
    auto* const box = new QMessageBox; // of no other window, which might close before it is read
    Fill(*box, request, GetButtons(request.buttons), Qt::NonModal);
    StayInFront(*box);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->show();
    unawaitedBoxes.push_back({box, subject});
    hasShownAny = true;
    return IDOK;
}

int DelayedMessageBoxes::Show(const MessageBoxRequest& request) {
    if (request.buttons != MessageBoxButtons::Ok)
        return Present(previous, request);
    waiting.push_back(request);
    return IDOK;
}

} // namespace platform
