#include "WorklistViewer/QualityControl/DMQualityControlSession.h"

#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlConfiguration.h"
#include "Support/ForeignArchive.h"
#include "Support/ScriptedDialogs.h"
#include "Support/Waiting.h"
#include "WorklistViewer/QualityControl/QualityControlTest.h"

#include <QEventLoop>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

using namespace std::chrono_literals;
using platform::IDCANCEL;
using platform::IDNO;
using platform::IDOK;
using platform::IDYES;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class DMQualityControlSessionTest : public QualityControlTest {
protected:
    DMQualityControlSessionTest() { archive.Order("account anna secret Expert=Y"); }

    static test::ScriptedDialogs::Step Enter(const char* user, const char* password) {
        return [=](platform::Dialog& dialog) {
            auto& button = *dialog.Control<QPushButton>(IDOK);
            EXPECT_FALSE(button.isEnabled());
            dialog.Control<QLineEdit>(20615)->setText(user);
            EXPECT_FALSE(button.isEnabled());
            dialog.Control<QLineEdit>(20599)->setText(password);
            EXPECT_TRUE(button.isEnabled());
            button.click();
        };
    }
    static void Cancel(platform::Dialog& dialog) { dialog.Control<QPushButton>(IDCANCEL)->click(); }

    DMQualityControlSession& session = GetQualityControlSession();
};

} // namespace

TEST_F(DMQualityControlSessionTest, OnlyArchivesThatDoNotKnowTheServiceHaveNoLogin) {
    using Maker = test::ForeignArchive::Maker;
    for (const auto maker : {Maker::Orthanc, Maker::Dcmqrscp}) {
        const test::ForeignArchive other(maker, {{"WS", test::FreePort()}});
        const DMArchiveLocation ordinary("", "127.0.0.1", other.AeTitle(), other.Port(), ArchiveLocationType::Archive,
                                         "", false, 0);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return session.MayImport(ordinary); })) << static_cast<int>(maker);
        DMDicomTasking::DestroyInstance(); // it waits for the end of connections
    }
    archive.Order("fault association refuse");
    EXPECT_FALSE(session.MayImport(location));
    archive.WaitForSeen("end"); // it has refused to talk at all, which says nothing of logins
    EXPECT_FALSE(test::ProcessEventsUntil([&] { return session.MayImport(location); }, 100ms));
}

TEST_F(DMQualityControlSessionTest, ALoginHoldsForItsArchiveOnly) {
    const test::ScriptedDialogs dialogs({Enter("anna", "wrong"), Enter("anna", "secret")});
    const test::ScriptedMessageBoxes retry{IDYES};
    EXPECT_TRUE(session.Login(location));
    EXPECT_TRUE(session.IsExpert());
    EXPECT_EQ(session.GetUserName(), "anna");
    EXPECT_TRUE(session.IsLoggedIn(location));
    for (const auto& change : std::vector<std::function<void(DMArchiveLocation&)>>{
             [](auto& other) { other.SetName("practice"); },
             [](auto& other) { other.SetPort(other.GetPort() + 1); },
             [](auto& other) { other.SetHostAddress("127.0.0.2"); },
             [](auto& other) { other.SetAETitle("OTHER"); },
         }) {
        DMArchiveLocation other(location);
        change(other);
        EXPECT_FALSE(session.IsLoggedIn(other));
    }
}

TEST_F(DMQualityControlSessionTest, WhoIsRefusedOrGivesUpIsNotLoggedIn) {
    const test::ScriptedDialogs dialogs({Enter("anna", "wrong"), Cancel});
    const test::ScriptedMessageBoxes retry{IDNO};
    EXPECT_FALSE(session.Login(location));
    EXPECT_FALSE(session.Login(location));
    EXPECT_FALSE(session.IsLoggedIn());
    EXPECT_FALSE(session.IsExpert());
}

TEST_F(DMQualityControlSessionTest, TellsAWrongPasswordFromAnArchiveThatDoesNotAnswer) {
    const test::ScriptedDialogs dialogs({Enter("anna", "wrong"), Enter("anna", "secret"), Enter("anna", "secret")});
    const test::ScriptedMessageBoxes failures{IDNO, IDNO, IDNO};
    EXPECT_FALSE(session.Login(location));
    archive.Order("fault policy status 0x0110");
    EXPECT_FALSE(session.Login(location));
    archive.Stop();
    EXPECT_FALSE(session.Login(location));
    EXPECT_FALSE(session.IsLoggedIn());
    const auto noAnswer = HasSubstr("\"Practice\" could not check");
    EXPECT_THAT(failures.Texts(), ElementsAre("Authentication failed. Retry?", noAnswer, noAnswer));
}

TEST_F(DMQualityControlSessionTest, EndsWhenTheUserWantsItOrDoesNothing) {
    const test::ScriptedDialogs dialogs({Enter("anna", "secret"), Enter("anna", "secret")});
    ASSERT_TRUE(session.Login(location));
    {
        const test::ScriptedMessageBoxes boxes{IDNO, IDYES};
        session.Logout(false);
        EXPECT_TRUE(session.IsLoggedIn());
        session.Logout(false);
        EXPECT_FALSE(session.IsLoggedIn());
        EXPECT_EQ(session.GetLocationName(), "");
    }
    GetQualityControlConfiguration().inactivityDuration = 1;
    const test::ScriptedMessageBoxes box{IDOK};
    ASSERT_TRUE(session.Login(location));
    QEventLoop program, comment;
    QTimer::singleShot(0, &program, [&] {
        QTimer::singleShot(100ms, &comment, &QEventLoop::quit);
        comment.exec();
        EXPECT_FALSE(session.IsLoggedIn());
        EXPECT_THAT(box.Texts(), testing::IsEmpty()) << "it would take the keys of who is writing";
        program.quit();
    });
    program.exec();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !box.Texts().empty(); }));
    EXPECT_THAT(box.Texts(), ElementsAre("User anna is logged out"));
}
