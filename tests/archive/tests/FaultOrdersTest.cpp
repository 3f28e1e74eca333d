#include "Support/Waiting.h"
#include "archive/tests/Requester.h"

#include <gmock/gmock.h>

using test::PracticeArchive;

namespace {

const Attributes allStudies{{DCM_QueryRetrieveLevel, "STUDY"}, {DCM_StudyInstanceUID, ""}};

class FaultOrders : public testing::Test {
protected:
    FaultOrders() : archive(MakeSettings()) {}

    static PracticeArchive::Settings MakeSettings() {
        const auto folder = NewFolder("objects");
        for (const char* uid : {"1.1.1", "2.1.1", "3.1.1"})
            WriteImage(folder, uid);
        return {.objects = {folder}};
    }

    PracticeArchive archive;
    const std::string find = UID_FINDStudyRootQueryRetrieveInformationModel;
    const std::string getImage = PrivateClass(16);
};

} // namespace

TEST_F(FaultOrders, RefuseAServiceOrAnAssociation) {
    archive.Order("fault image refuse times 1");
    EXPECT_FALSE(Requester(archive, getImage).IsAccepted());
    EXPECT_TRUE(Requester(archive, getImage).IsAccepted());
    EXPECT_EQ(archive.Seen("context").at(0)["accepted"], "");

    archive.Order("fault association refuse");
    EXPECT_FALSE(Requester(archive, find).IsAccepted());
    archive.Order("clear");
    EXPECT_TRUE(Requester(archive, find).IsAccepted());
}

TEST_F(FaultOrders, AnswerWithAStatusAndDoNothing) {
    archive.Order("fault delete status 0x0110 times 1");
    Requester requester(archive, PrivateClass(11));
    const auto remove = [&](const std::string& uid) {
        return requester.Act(1, uid, {{DCM_QueryRetrieveLevel, "IMAGE"}, {DCM_SOPInstanceUID, uid}}).status;
    };
    EXPECT_EQ(remove("1.1.1"), 0x0110);
    EXPECT_EQ(remove("1.1.1"), 0); // the image was still there
    archive.Order("fault delete status 0x0110 after 1");
    EXPECT_EQ(remove("2.1.1"), 0);
    EXPECT_EQ(remove("3.1.1"), 0x0110);

    archive.Order("fault find status 0xA700");
    Requester finder(archive, find);
    finder.SendFind(allStudies);
    EXPECT_EQ(finder.Receive()->status, 0xA700);
}

TEST_F(FaultOrders, CutTheAssociationAfterSomeAnswers) {
    for (const std::string fault : {"drop", "abort"}) {
        archive.Order("forget");
        archive.Order("fault find " + fault + " 2 times 1");
        Requester cut(archive, find);
        cut.SendFind(allStudies);
        EXPECT_TRUE(cut.Receive());
        EXPECT_TRUE(cut.Receive());
        EXPECT_FALSE(cut.Receive());
        EXPECT_EQ(archive.WaitForSeen("end").at(0)["how"], fault == "drop" ? "dropped" : "aborted by order");
        EXPECT_EQ(Requester(archive, find).Find(allStudies).size(), 3U);
        archive.WaitForSeen("end", 2); // it would be the first one of the next round
    }
    archive.Order("fault image drop 0 times 1");
    Requester cutAtOnce(archive, getImage);
    cutAtOnce.SendAction(0, "1.1.1");
    EXPECT_FALSE(cutAtOnce.Receive());
}

TEST_F(FaultOrders, AnswerLateOrNever) {
    archive.Order("fault image delay 300 times 1");
    Requester requester(archive, getImage);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(requester.Act(0, "1.1.1").status, 0);
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(300));

    archive.Order("fault image silence times 1");
    requester.SendAction(0, "1.1.1");
    // The next answer is the next request's.
    const auto next = requester.SendAction(0, "2.1.1");
    EXPECT_EQ(requester.Receive()->messageId, next);
}

TEST_F(FaultOrders, AnswerAnEarlierRequestInBetween) {
    archive.Order("fault image hold times 1");
    Requester requester(archive, getImage);
    const auto first = requester.SendAction(0, "1.1.1");
    const auto second = requester.SendAction(0, "2.1.1");
    const auto late = requester.Receive();
    EXPECT_EQ(late->messageId, first);
    EXPECT_EQ(ValueOf(*late->data, DCM_SOPInstanceUID), "1.1.1");
    EXPECT_EQ(requester.Receive()->messageId, second);
}

TEST_F(FaultOrders, AnswerWithAWrongMessage) {
    Requester requester(archive, getImage);
    archive.Order("fault image wrong-message times 1");
    auto id = requester.SendAction(0, "1.1.1");
    EXPECT_NE(requester.Receive()->messageId, id);
    archive.Order("fault image wrong-instance times 1");
    EXPECT_NE(requester.Act(0, "1.1.1").instance, "1.1.1");
    archive.Order("fault image wrong-command times 1");
    EXPECT_EQ(requester.Act(0, "1.1.1").command, DIMSE_C_ECHO_RSP);
    EXPECT_EQ(requester.Act(0, "1.1.1").instance, "1.1.1");
}

TEST_F(FaultOrders, SendAnImageThatNobodyAskedFor) {
    PracticeArchive receiver({.aeTitle = "OTHER"});
    archive.Order("peer OTHER " + receiver.Address());
    EXPECT_EQ(archive.Order("send 1.1.1 OTHER"), "0x0000\n");
    EXPECT_EQ(Requester(receiver, find).Find(allStudies).size(), 1U);
    receiver.Order("fault store status 0xA700");
    EXPECT_EQ(archive.Order("send 1.1.1 OTHER"), "0xA700\n");
}

TEST_F(FaultOrders, AreRefusedWhenTheyMakeNoSense) {
    for (const char* order :
         {"fault fnd refuse", "fault find explode", "fault find status", "fault find status 1 times",
          "fault find refuse now", "peer X", "offline 9.9.9 1", "", "nonsense"})
        EXPECT_THROW(archive.Order(order), std::runtime_error) << order;
}

TEST_F(FaultOrders, KeepNobodyElseWaiting) {
    // A peer that connects and says nothing, or something that is no proposal, and one whose answer never comes.
    archive.Order("fault image delay 3600000");
    Requester waiting(archive, getImage);
    waiting.SendAction(0, "1.1.1");
    const auto silent = test::ServerProcess(
        {"bash", "-c",
         "exec 3<>/dev/tcp/127.0.0.1/" + std::to_string(archive.Port()) + "; echo connected; sleep 3600"});
    const auto wild = test::ServerProcess(
        {"bash", "-c",
         "head -c 100000 /dev/zero > /dev/tcp/127.0.0.1/" + std::to_string(archive.Port()) + "; echo sent"});
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !silent.Output().empty() && !wild.Output().empty(); }));
    EXPECT_EQ(Requester(archive, find).Find(allStudies).size(), 3U);
    archive.Stop();
}
