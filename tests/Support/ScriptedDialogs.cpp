#include "Support/ScriptedDialogs.h"

#include "Platform/Dialogs/FieldNote.h"
#include "Support/Waiting.h"

#include <QAbstractButton>
#include <QApplication>
#include <QEvent>
#include <QLabel>
#include <QTest>

#include <gtest/gtest.h>
#include <map>
#include <utility>

namespace test {

std::string GetFieldNote(const platform::Dialog& dialog) {
    const auto* const note = dialog.findChild<platform::FieldNote*>();
    return note && note->isVisible() ? note->text().toStdString() : "";
}

namespace {

ScriptedDialogs* inCharge = nullptr;

// Where two controls have the same key, it presses neither.
void ExpectKeysOfTheirOwn(const platform::Dialog& dialog) {
    std::map<QKeySequence, QString> controls;
    const auto add = [&](const QString& text) {
        const QKeySequence key = QKeySequence::mnemonic(text);
        if (!key.isEmpty() && !controls.emplace(key, text).second)
            ADD_FAILURE() << controls[key].toStdString() << " and " << text.toStdString() << " have the same key.";
    };
    for (const auto* const button : dialog.findChildren<QAbstractButton*>())
        add(button->text());
    for (const auto* const label : dialog.findChildren<QLabel*>())
        if (label->buddy())
            add(label->text());
}

} // namespace

ScriptedDialogs::ScriptedDialogs(std::vector<Step> steps)
    : steps(std::move(steps)), previous(std::exchange(inCharge, this)) {
    qApp->installEventFilter(this);
}

ScriptedDialogs::~ScriptedDialogs() {
    inCharge = previous;
    EXPECT_GE(next, steps.size()) << "Fewer dialogs than expected.";
}

bool ScriptedDialogs::eventFilter(QObject* object, QEvent* event) {
    auto* const dialog = qobject_cast<platform::Dialog*>(object);
    if (inCharge == this && event->type() == QEvent::Show && dialog && dialog->isModal()) {
        // Once its event loop runs.
        QMetaObject::invokeMethod(
            dialog, [this, dialog] { Answer(*dialog); }, Qt::QueuedConnection);
    }
    return false;
}

void ScriptedDialogs::Answer(platform::Dialog& dialog) {
    // The toolkit's own function takes the activity of its parent for that of the dialog.
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return dialog.isActiveWindow(); }));
    ExpectKeysOfTheirOwn(dialog);
    if (next < steps.size())
        steps[next](dialog);
    else
        ADD_FAILURE() << "Unexpected dialog: " << dialog.windowTitle().toStdString();
    ++next;
    const bool isProgramEnding = dialog.property("isProgramEnding").toBool(); // which the step has ordered
    if (dialog.isVisible() && !isProgramEnding) {
        EXPECT_GT(next, steps.size()) << "The dialog is still open: " << dialog.windowTitle().toStdString();
        dialog.EndDialog(platform::IDCANCEL);
    }
}

} // namespace test
