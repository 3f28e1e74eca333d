#include "Platform/Dialogs/MessageBox.h"

#include "Platform/Dialogs/FileDialog.h"
#include "Platform/Dialogs/UnawaitedMessageBoxes.h"
#include "Platform/Windows/WaitCursor.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"

#include <QApplication>
#include <QClipboard>
#include <QFileDialog>
#include <QLabel>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QTest>
#include <QTimer>

#include <gtest/gtest.h>
#include <thread>

using namespace platform;

namespace {

// Brings the boxes and dialogs that a person sees, and hands the next one to the answer.
class MessageBoxTest : public testing::Test {
protected:
    MessageBoxTest() { QApplication::setKeyboardInputInterval(0); } // these people read fast
    ~MessageBoxTest() override {
        QApplication::setKeyboardInputInterval(usualInterval);
        SetMessageBoxPresenter(boxes);
        SetFileDialogPresenter(fileDialogs);
    }

    template <class Window>
    static void WhenShown(const std::function<void(Window&)>& answer) {
        QTimer::singleShot(0, qApp, [answer] {
            auto* const window = qobject_cast<Window*>(QApplication::activeModalWidget());
            ASSERT_NE(window, nullptr);
            answer(*window);
        });
    }

    const int usualInterval = QApplication::keyboardInputInterval();
    MessageBoxPresenter* boxes = SetMessageBoxPresenter(nullptr);
    FileDialogPresenter* fileDialogs = SetFileDialogPresenter(nullptr);
};

} // namespace

TEST_F(MessageBoxTest, KeysAnswerAsTheButtonsDo) {
    struct Case {
        MessageBoxRequest request;
        Qt::Key key;
        int answer;
    };
    const Case cases[] = {
        {{.text = "Text"}, Qt::Key_Return, IDOK},
        {{.text = "Text"}, Qt::Key_Escape, IDOK},
        {{.text = "Text", .buttons = MessageBoxButtons::OkCancel}, Qt::Key_Escape, IDCANCEL},
        {{.text = "Text", .buttons = MessageBoxButtons::RetryCancel}, Qt::Key_Return, IDRETRY},
        {{.text = "Text", .buttons = MessageBoxButtons::YesNo}, Qt::Key_Return, IDYES},
        {{.text = "Text", .buttons = MessageBoxButtons::YesNo, .defaultIsNo = true}, Qt::Key_Return, IDNO},
        {{.text = "Text", .buttons = MessageBoxButtons::YesNoCancel, .defaultIsNo = true}, Qt::Key_Return, IDNO},
        {{.text = "Text", .buttons = MessageBoxButtons::YesNo}, Qt::Key_Escape, IDNO},
        {{.text = "Text", .buttons = MessageBoxButtons::YesNoCancel}, Qt::Key_Escape, IDCANCEL},
    };
    for (const Case& row : cases) {
        WhenShown<QMessageBox>([&](QMessageBox& box) { QTest::keyClick(&box, row.key); });
        EXPECT_EQ(ShowMessageBox(row.request), row.answer);
    }
}

TEST_F(MessageBoxTest, KeysOfWhoHasNotReadItAnswerNothing) {
    constexpr int interval = 100;
    QApplication::setKeyboardInputInterval(interval);
    WhenShown<QMessageBox>([&](QMessageBox& box) {
        for (const auto key : {Qt::Key_Return, Qt::Key_Escape, Qt::Key_Space, Qt::Key_Y}) {
            QTest::keyClick(box.defaultButton(), key);
            EXPECT_TRUE(box.isVisible()) << key;
        }
        QTest::qWait(interval);
        QTest::keyClick(box.defaultButton(), Qt::Key_Return, Qt::ControlModifier);
        EXPECT_TRUE(box.isVisible()) << "the key of a command";
        QTest::keyClick(box.defaultButton(), Qt::Key_Return);
    });
    EXPECT_EQ(ShowMessageBox({.text = "Text", .buttons = MessageBoxButtons::YesNo}), IDYES);
}

TEST_F(MessageBoxTest, TextsFromOutsideAreNoMarkupAndTheWaitCursorPauses) {
    const WaitCursor wait;
    WhenShown<QMessageBox>([](QMessageBox& box) {
        EXPECT_EQ(box.text(), "<b>DOE</b>");
        EXPECT_EQ(box.textFormat(), Qt::PlainText);
        EXPECT_TRUE(box.windowFlags().testFlag(Qt::WindowStaysOnTopHint));
        EXPECT_EQ(QGuiApplication::overrideCursor(), nullptr);
        {
            const WaitCursor anotherWait; // that the answer begins
            EXPECT_NE(QGuiApplication::overrideCursor(), nullptr);
        }
        EXPECT_EQ(QGuiApplication::overrideCursor(), nullptr);
        box.accept();
    });
    ShowMessageBox("<b>DOE</b>");
    EXPECT_NE(QGuiApplication::overrideCursor(), nullptr);
}

TEST_F(MessageBoxTest, TextsCanBeCopied) {
    WhenShown<QMessageBox>([](QMessageBox& box) {
        auto* const label = box.findChild<QLabel*>("qt_msgbox_label");
        QTest::mouseDClick(label, Qt::LeftButton, {}, {10, label->height() / 2});
        QTest::keyClick(label, Qt::Key_C, Qt::ControlModifier);
        QTest::keyClick(label, Qt::Key_Return);
    });
    EXPECT_EQ(ShowMessageBox("Nodule"), IDOK);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "Nodule");
}

TEST_F(MessageBoxTest, ANameInArabicLeavesTheOrderOfItsSentence) {
    WhenShown<QMessageBox>([](QMessageBox& box) {
        EXPECT_FALSE(box.text().isRightToLeft());
        box.accept();
    });
    ShowMessageBox("خوري, سامي (4711), study of 24-12-2026");
}

TEST_F(MessageBoxTest, TheButtonsStayOnTheScreenHoweverMuchThereIsToTell) {
    std::string text = "Some images could not be retrieved:";
    for (int image = 0; image < 1000; ++image)
        text += "\nThe file cannot be read: " + std::to_string(image);
    WhenShown<QMessageBox>([&](QMessageBox& box) {
        EXPECT_LT(box.height(), box.screen()->availableGeometry().height());
        EXPECT_TRUE(box.text().startsWith("Some images could not be retrieved:\nThe file cannot be read: 0\n"));
        EXPECT_EQ(box.detailedText().toStdString(), text);
        box.accept();
    });
    ShowMessageBox(text);
}

TEST_F(MessageBoxTest, ThoseThatNobodyWaitsForStayInFrontUntilTheyAreOutdated) {
    QPointer<QMessageBox> box;
    {
        const UnawaitedMessageBoxes unawaited;
        EXPECT_EQ(ShowMessageBox("Text"), IDOK);
        for (QWidget* const window : QApplication::topLevelWidgets())
            if (auto* const found = qobject_cast<QMessageBox*>(window))
                box = found;
        WhenShown<QMessageBox>([](QMessageBox& question) { question.reject(); });
        EXPECT_EQ(ShowMessageBox({.text = "Text", .buttons = MessageBoxButtons::YesNo}), IDNO) << "it has an answer";
    }
    ASSERT_TRUE(box && box->isVisible());
    EXPECT_FALSE(box->isModal());
    EXPECT_TRUE(box->windowFlags().testFlag(Qt::WindowStaysOnTopHint));
    UnawaitedMessageBoxes::CloseAll();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !box; }));
}

TEST_F(MessageBoxTest, AQuestionOutlivesTheMessageInFrontOfWhichItCame) {
    {
        const UnawaitedMessageBoxes unawaited;
        ShowMessageBox("Text");
    }
    ASSERT_TRUE(test::ProcessEventsUntil([] { return QApplication::activeWindow() != nullptr; }));
    WhenShown<QMessageBox>([](QMessageBox& question) {
        UnawaitedMessageBoxes::CloseAll();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        question.button(QMessageBox::Yes)->click();
    });
    EXPECT_EQ(ShowMessageBox({.text = "Text", .buttons = MessageBoxButtons::YesNo}), IDYES);
}

TEST_F(MessageBoxTest, ChosenFoldersComeBackInTheFormOfSettings) {
    const auto folder = test::SandboxFolder() / "home";
    WhenShown<QFileDialog>([&](QFileDialog& dialog) {
        EXPECT_EQ(dialog.windowTitle(), "Select Spool Directory");
        dialog.selectFile(QString::fromStdString(folder.string()));
        QMetaObject::invokeMethod(&dialog, "accept");
    });
    const auto chosen =
        ShowFileDialog({.kind = FileDialogKind::Folder, .title = "Select Spool Directory", .start = "C:\\"});
    ASSERT_TRUE(chosen.has_value());
    EXPECT_EQ(chosen->substr(1, 2), ":\\") << *chosen;

    WhenShown<QFileDialog>([](QFileDialog& dialog) { dialog.reject(); });
    EXPECT_EQ(ShowFileDialog({.title = "Open"}), std::nullopt);
}

TEST(DelayedMessageBoxes, ComeInTheEndUnlessTheyAsk) {
    test::ScriptedMessageBoxes boxes{IDNO, IDOK, IDOK};
    {
        const DelayedMessageBoxes delayed;
        EXPECT_EQ(ShowMessageBox("first"), IDOK);
        EXPECT_EQ(ShowMessageBox({.text = "question", .buttons = MessageBoxButtons::YesNo}), IDNO);
        ShowMessageBox("second");
        EXPECT_EQ(boxes.Texts(), std::vector<std::string>{"question"});
    }
    EXPECT_EQ(boxes.Texts(), (std::vector<std::string>{"question", "first", "second"}));
}
