#include "DicomDataModel/Requests/DMDicomCMove.h"

#include "DicomDataModel/CommandTest.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "DicomDataModel/TestObserver.h"
#include "Support/Failures.h"

namespace {

// With the workstation's storage service, to which the archive may send.
class DMDicomCMoveTest : public CommandTest {
protected:
    DMDicomCMoveTest() {
        DMDicomTasking::Instance();
        archive.Order("peer WS " + GetLocalAddress());
    }
    ~DMDicomCMoveTest() override { DMDicomTasking::DestroyInstance(); }

    int MoveStudy(DMDicomCommandFacade& facade) {
        std::string study;
        Find("STUDY").at(0)->FindString(tag::StudyInstanceUID, study);
        Connect(facade, Kind::Move);
        return test::ErrorOf([&] { facade.CMove(*MakeIdentifiers("STUDY", study), "WS"); }) ==
               DMBasicErrorCode::SUCCESS;
    }
};

} // namespace

TEST_F(DMDicomCMoveTest, BringsAStudyToTheWorkstation) {
    std::vector<TestObserver> observers(images.size());
    std::vector<std::unique_ptr<DMDicomTasking::ExpectedImage>> expected;
    for (std::size_t i = 0; i < images.size(); ++i)
        expected.emplace_back(
            new DMDicomTasking::ExpectedImage(DMDicomTasking::Instance().ExpectImage(images[i], observers[i])));
    DMDicomCommandFacade facade;
    EXPECT_TRUE(MoveStudy(facade));
    EXPECT_EQ(facade.GetResponseCount(), std::ssize(images));
    for (std::size_t i = 0; i < images.size(); ++i) {
        const auto image = observers[i].TakeValue();
        ASSERT_NE(image, nullptr);
        std::string uid;
        image->FindString(tag::SOPInstanceUID, uid);
        EXPECT_EQ(uid, images[i]);
    }
}

TEST_F(DMDicomCMoveTest, FailsWhenOneImageIsMissing) {
    TestObserver observer;
    const auto expected = DMDicomTasking::Instance().ExpectImage(images[0], observer); // the others are not taken
    DMDicomCommandFacade facade;
    EXPECT_FALSE(MoveStudy(facade));
    EXPECT_EQ(facade.GetResponseCount(), 1);
    EXPECT_NE(observer.TakeValue(), nullptr);
}

TEST_F(DMDicomCMoveTest, NamesTheDestinationByAsManyLettersAsATitleHas) {
    EXPECT_EQ(test::ErrorOf([&] { Move(images[0], "ABCDEFGHIJKLMNOPQR"); }),
              DMDicomErrorCode::COMMAND_FAILED); // unknown
    EXPECT_EQ(archive.Seen("request").back()["destination"], "ABCDEFGHIJKLMNOP");
}
