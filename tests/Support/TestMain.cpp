#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Texts/MissingTexts.h"
#include "Platform/Windows/Application.h"
#include "Platform/Windows/Theme.h"
#include "Support/Desktop.h"
#include "Support/HiddenOutput.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedFileDialogs.h"
#include "Support/ScriptedMessageBoxes.h"

#include <cstdlib>
#include <gmock/gmock.h>

int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    if (testing::GTEST_FLAG(list_tests))
        return RUN_ALL_TESTS();

    std::filesystem::current_path(test::SandboxFolder() / "work");
    testing::UnitTest::GetInstance()->listeners().Append(new test::HiddenOutput);
    test::UseTestDesktop();
    platform::Application application(argc, argv);
    platform::ApplyTheme(application);
    QApplication::setDoubleClickInterval(0); // nobody sits here who takes his time from click to click

    // Nobody sits here: what would wait for a user fails the test at once.
    const test::ScriptedMessageBoxes noBoxes;
    const test::ScriptedDialogs noDialogs;
    const test::ScriptedFileDialogs noFileDialogs;
    platform::SetExceptionReporter([](const std::exception& exception) {
        ADD_FAILURE() << "An exception left an event handler: " << exception.what();
        return std::string();
    });
    platform::SetMissingTextReporter(
        [](unsigned id) { ADD_FAILURE() << "resources/ has no text with the number " << id; });
    return RUN_ALL_TESTS();
}
