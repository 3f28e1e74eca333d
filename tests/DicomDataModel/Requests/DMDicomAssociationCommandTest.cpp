#include "DicomDataModel/Requests/DMDicomAssociationCommand.h"

#include "DicomDataModel/CommandTest.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "DicomDataModel/Requests/DMDicomCEcho.h"
#include "Support/Failures.h"

#include <future>

// What holds for all commands when the archive fails. Each fault happens once, and the next operation must succeed.

namespace {

using namespace std::chrono_literals;

// Every operation throws when it does not succeed.
class FaultTest : public CommandTest {
public:
    void Echo() {
        const auto connection = DMDicomConnectionPool::Instance().GetAssociation(
            archive.Address(), DicomService::Echo, archive.AeTitle(), DicomConnectionType::Archive, 0);
        DMDicomCEcho(*connection, Kind::Echo).Echo();
    }
    void FindImages() { EXPECT_EQ(Find().size(), images.size()); }
    void GetOne() { EXPECT_NE(GetImage(images[0]), nullptr); }
    void MoveOne() { EXPECT_EQ(Move(images[0], archive.AeTitle()), 1); }
    void StoreOne() { EXPECT_EQ(Store(*GetImage(images[0])), 1); }
    void Annotate() { Act(Kind::SetImageAttributes, images[0], {{tag::GraphAttribute, "text"}}); }
    void SetDiagnosed() { Act(Kind::SetAttributes, images[0], {{tag::Diagnosed, "Y"}}); }
    void DeleteAnother() { Act(Kind::Delete, images[deleted++], {}); }
    void LogIn() {
        archive.Order("account expert secret");
        Act(Kind::ActionWithParameters, "", {{tag::ActionParameter1, "expert"}, {tag::ActionParameter2, "secret"}});
    }
    void AskForPolicy() { Act(Kind::QualityControl, "", {{tag::ActionParameter1, "Expert"}}); }
    void Modify() {
        DMDicomCommandFacade facade;
        Connect(facade, Kind::Modify);
        DMDataset request;
        request.SetValue(tag::SOPInstanceUID, images[0]);
        request.SetValue(tag::PatientName, "New");
        std::unique_ptr<DMDataset> response;
        CheckStatus(facade.Modify(9, &request, transactionUid, response));
    }
    void AskForProgress() {
        if (transactionUid.empty())
            Modify();
        DMDicomCommandFacade facade;
        Connect(facade, Kind::Modify);
        std::unique_ptr<DMDataset> response;
        CheckStatus(facade.ModifyProgress(3, transactionUid, response));
    }

private:
    void Act(Kind kind, const std::string& instance, const std::map<std::uint32_t, std::string>& attributes) {
        DMDicomCommandFacade facade;
        Connect(facade, kind);
        DMDataset request;
        request.SetValue(tag::QueryRetrieveLevel, "IMAGE");
        request.SetValue(tag::SOPInstanceUID, instance);
        for (const auto& [tag, value] : attributes)
            request.SetValue(tag, value);
        facade.NAction(instance, &request);
    }
    static void CheckStatus(int status) {
        constexpr int pending = 525;
        if (status != 0 && status != pending)
            throw DMException(DMBasicErrorCode::FUNCTION_FAILED, std::to_string(status));
    }

    std::size_t deleted = 0;
    std::string transactionUid;
};

struct Operation {
    const char* service; // as the practice archive calls it
    void (FaultTest::*run)();
    bool changesArchive = false;
};

void PrintTo(const Operation& operation, std::ostream* output) {
    *output << operation.service;
}

std::size_t CountThreads() {
    return static_cast<std::size_t>(std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}));
}

class OperationTest : public FaultTest, public testing::WithParamInterface<Operation> {
protected:
    ~OperationTest() override {
        EXPECT_TRUE(WaitUntil([this] { return CountThreads() == threads; }));
    }

    DMErrorCode Run() {
        return test::ErrorOf([this] { (this->*GetParam().run)(); });
    }
    DMErrorCode RunWith(const std::string& fault) {
        CloseAssociations(); // the archive may still be busy with the last one, and make the fault there
        archive.Order(std::string("fault ") + GetParam().service + " " + fault + " times 1");
        return Run();
    }
    void ExpectItWorksAgain(const std::string& after) { EXPECT_EQ(Run(), DMBasicErrorCode::SUCCESS) << after; }

    std::size_t Requests() {
        const auto requests = archive.Seen("request");
        return static_cast<std::size_t>(
            std::ranges::count_if(requests, [](const auto& seen) { return seen["service"] == GetParam().service; }));
    }

    const std::size_t threads = CountThreads();
};

INSTANTIATE_TEST_SUITE_P(
    , OperationTest,
    testing::Values(Operation{"echo", &FaultTest::Echo}, Operation{"find", &FaultTest::FindImages},
                    Operation{"image", &FaultTest::GetOne}, Operation{"move", &FaultTest::MoveOne},
                    Operation{"store", &FaultTest::StoreOne, true}, Operation{"annotate", &FaultTest::Annotate, true},
                    Operation{"set", &FaultTest::SetDiagnosed, true},
                    Operation{"delete", &FaultTest::DeleteAnother, true}, Operation{"login", &FaultTest::LogIn, true},
                    Operation{"policy", &FaultTest::AskForPolicy, true}, Operation{"modify", &FaultTest::Modify, true},
                    Operation{"progress", &FaultTest::AskForProgress}),
    [](const auto& test) { return std::string(test.param.service); });

} // namespace

TEST_P(OperationTest, TakesNoFailureAndNoForeignAnswerForSuccess) {
    for (const char* fault : {"status 0xC001", "wrong-message", "wrong-command"}) {
        EXPECT_NE(RunWith(fault), DMBasicErrorCode::SUCCESS) << fault;
        ExpectItWorksAgain(fault);
    }
}

TEST_P(OperationTest, IsRefusedWithTheService) {
    EXPECT_EQ(RunWith("refuse"), DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT);
    ExpectItWorksAgain("refuse");
}

TEST_P(OperationTest, IsRepeatedWhenTheAssociationIsLostUnlessItMayHaveChangedTheArchive) {
    for (const char* fault : {"abort 0", "drop 0"}) {
        const auto before = Requests();
        if (GetParam().changesArchive) {
            EXPECT_EQ(RunWith(fault), DMDicomErrorCode::ARCHIVE_NOT_FOUND) << fault;
            EXPECT_EQ(Requests(), before + 1) << fault;
            ExpectItWorksAgain(fault);
        } else {
            EXPECT_EQ(RunWith(fault), DMBasicErrorCode::SUCCESS) << fault;
            EXPECT_EQ(Requests(), before + 2) << fault;
        }
    }
}

TEST_F(FaultTest, ALostAssociationMayHaveToWaitForTheNext) {
    FindImages();
    archive.Order("fault find drop 0 times 1");
    archive.Order("fault association busy times 1");
    FindImages();
}

TEST_P(OperationTest, EndsAtOnceWhenItIsCancelled) {
    for (const char* fault : {"silence", "delay 300"}) { // no answer, or one that comes too late
        const auto before = Requests();
        auto running = std::async(std::launch::async, [&] { return RunWith(fault); });
        while (Requests() == before)
            std::this_thread::sleep_for(1ms);
        DMDicomConnectionPool::Instance().CancelAll();
        EXPECT_EQ(running.wait_for(10s), std::future_status::ready) << fault;
        EXPECT_EQ(running.get(), DMDicomErrorCode::USER_CANCELLED) << fault;
        ExpectItWorksAgain(fault);
    }
}
