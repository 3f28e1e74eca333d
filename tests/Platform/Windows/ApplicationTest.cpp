#include "Platform/Windows/Application.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/WaitCursor.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"

#include <QComboBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QShortcut>
#include <QTest>
#include <QToolTip>
#include <QVBoxLayout>
#include <QWheelEvent>

#include <gtest/gtest.h>
#include <thread>

using namespace platform;

namespace {

class ApplicationTest : public testing::Test {
protected:
    ~ApplicationTest() override {
        application.SetKeyListener({});
        SetExceptionReporter(reporter);
    }

    Application& application = static_cast<Application&>(*qApp);
    ExceptionReporter reporter = SetExceptionReporter({});
};

class Refusal : public std::runtime_error {
    using runtime_error::runtime_error;
};

} // namespace

TEST_F(ApplicationTest, ARefusalIsShownAndTheProgramGoesOnWhileAFaultEndsItsMessageLoop) {
    SetExceptionReporter([](const std::exception& exception) {
        const auto* const refusal = dynamic_cast<const Refusal*>(&exception);
        return refusal ? std::optional<std::string>(refusal->what()) : std::nullopt;
    });
    test::ScriptedMessageBoxes boxes{IDOK};
    PostToUserInterfaceThread([] { throw Refusal("Cannot access the worklist."); });
    PostToUserInterfaceThread([] { PostToUserInterfaceThread([] { throw std::logic_error("A fault"); }); });
    EXPECT_THROW(application.Run(), std::logic_error);
    EXPECT_EQ(boxes.Texts(), std::vector<std::string>{"Cannot access the worklist."});
}

TEST_F(ApplicationTest, KeysAreHeardOnceWhateverWindowHasTheFocus) {
    QWidget window;
    QLineEdit edit(&window);
    window.show();
    std::string heard;
    application.SetKeyListener([&](const QKeyEvent& event) {
        heard += event.text().toStdString();
        return event.key() == Qt::Key_5;
    });
    QTest::keyClicks(&edit, "a12");
    QTest::keyClicks(&window, "3");
    QShortcut shortcut(QKeySequence("4"), &window);
    bool isTaken = false;
    QObject::connect(&shortcut, &QShortcut::activated, [&] { isTaken = true; });
    window.activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    QTest::keyClicks(&window, "4");
    EXPECT_TRUE(isTaken);
    QTest::keyClicks(&edit, "56");
    EXPECT_EQ(heard, "a123456");
    EXPECT_EQ(edit.text(), "a126") << "the listener keeps the 5 for itself";
}

TEST_F(ApplicationTest, AHeldKeyPressesOneButtonOnce) {
    QDialog dialog;
    QPushButton remove("Delete", &dialog), confirm("Yes", &dialog);
    QPlainTextEdit text(&dialog);
    int clicks = 0;
    for (auto* const button : {&remove, &confirm})
        QObject::connect(button, &QPushButton::clicked, [&] { ++clicks; });
    const auto send = [](QWidget& receiver, QEvent::Type type, quint64 time, Qt::Key key = Qt::Key_Return) {
        QKeyEvent event(type, key, Qt::NoModifier, key == Qt::Key_Return ? "\r" : " ");
        event.setTimestamp(time);
        event.ignore();
        QApplication::sendEvent(&receiver, &event);
        return event.isAccepted();
    };
    // As an X server sends a key that repeats itself, here after another window has come up.
    EXPECT_FALSE(send(remove, QEvent::ShortcutOverride, 1000)) << "it may be a command's";
    send(remove, QEvent::KeyPress, 1000);
    for (const quint64 time : {1600, 1640}) {
        send(confirm, QEvent::KeyRelease, time);
        EXPECT_TRUE(send(confirm, QEvent::ShortcutOverride, time)) << "which runs once, too";
        send(confirm, QEvent::KeyPress, time);
    }
    EXPECT_EQ(clicks, 1);
    send(text, QEvent::KeyRelease, 1680);
    send(text, QEvent::KeyPress, 1680);
    EXPECT_EQ(text.toPlainText(), "\n") << "typed text has as many lines as one likes";
    send(confirm, QEvent::KeyRelease, 1700);
    send(confirm, QEvent::KeyPress, 1800);
    EXPECT_EQ(clicks, 2);

    send(remove, QEvent::KeyPress, 2000, Qt::Key_Space);
    for (const quint64 time : {2600, 2640, 2680}) {
        send(remove, QEvent::KeyRelease, time, Qt::Key_Space);
        send(remove, QEvent::KeyPress, time, Qt::Key_Space);
    }
    EXPECT_EQ(clicks, 3);
}

TEST_F(ApplicationTest, LabelsAndToolTipsShowMarkupAsTheTextThatItIs) {
    const QString hostile = "<img src=\"picture.png\" height=\"500\">";
    QLabel label(hostile);
    label.show();
    EXPECT_LT(label.height(), 100);

    const auto getTip = []() -> const QWidget& {
        const auto widgets = QApplication::topLevelWidgets();
        return **std::ranges::find_if(widgets, [](const QWidget* each) { return each->inherits("QTipLabel"); });
    };
    QToolTip::showText({}, hostile);
    EXPECT_LT(getTip().height(), 100);
    QToolTip::showText({}, QString("Long text ").repeated(100));
    EXPECT_LE(getTip().width(), getTip().screen()->size().width());
    QToolTip::hideText();
}

TEST_F(ApplicationTest, AWheelThatPassesOverAListDoesNotChangeIt) {
    QWidget window;
    QVBoxLayout layout(&window);
    QComboBox list;
    list.addItems({"Diagnostic", "Review", "Preview"});
    layout.addWidget(&list);
    window.show();
    window.activateWindow();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.hasFocus(); })) << "as the first one in a dialog";
    const QPointF place = list.rect().center();
    QWheelEvent event(place, list.mapToGlobal(place), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&list, &event);
    EXPECT_EQ(list.currentIndex(), 0);
}

TEST_F(ApplicationTest, WaitCursorsOfAllThreadsAreCounted) {
    const auto getShape = [] {
        QCoreApplication::processEvents();
        const QCursor* const cursor = QGuiApplication::overrideCursor();
        return cursor ? cursor->shape() : Qt::ArrowCursor;
    };
    CountBackgroundWork(1);
    EXPECT_EQ(getShape(), Qt::BusyCursor);
    {
        const WaitCursor outer;
        std::jthread([] { const WaitCursor inner; }).join();
        EXPECT_EQ(getShape(), Qt::WaitCursor);
    }
    EXPECT_EQ(getShape(), Qt::BusyCursor);
    std::jthread([] { CountBackgroundWork(-1); }).join();
    EXPECT_EQ(getShape(), Qt::ArrowCursor);
}

TEST_F(ApplicationTest, NumbersKeepTheirPoint) {
    EXPECT_EQ(std::to_string(1.5), "1.500000");
    EXPECT_STREQ(std::setlocale(LC_NUMERIC, nullptr), "C");
}
