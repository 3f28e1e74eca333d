#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Workstation.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dcdatset.h>

#include <cstdlib>
#include <gmock/gmock.h>
#include <random>

// Whatever happens on the way from a query to the images, and whenever, the document ends what it was doing and goes on
// with what is asked of it next. LUMEDRA_ROUNDS sets how often that is tried.

using namespace std::chrono_literals;

namespace {

const std::filesystem::path& StudyFolder() {
    static const auto folder =
        samples::Save({samples::CtThorax({.matrix = 64, .images = 20})}, test::SandboxFolder() / "interrupted-study");
    return folder;
}

int GetRounds() {
    const char* rounds = std::getenv("LUMEDRA_ROUNDS");
    return rounds ? std::atoi(rounds) : 10;
}

class InterruptedRoadTest : public testing::Test {
protected:
    InterruptedRoadTest() { UsePracticeArchive(); }

    void UsePracticeArchive() {
        workstation.UseArchive(
            {"Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
    }

    // A query that goes on by itself to the images, up to a moment that no two rounds have in common.
    void GoAWhile() {
        auto& document = workstation.GetDocument();
        auto* profile = document.GetPACSProfileManager().GetProfileByName("Local All Archive");
        profile->SetShowWorkListViewer(false);
        document.GetQueries().ActivatePACSProfile(profile);
        const auto end = std::chrono::steady_clock::now() + std::uniform_int_distribution(0, 100000)(random) * 1us;
        test::ProcessEventsUntil([=] { return std::chrono::steady_clock::now() > end; });
    }

    void CheckThatAllIsWell() {
        workstation.errors.clear();
        ASSERT_TRUE(workstation.QueryProfile("Local All Archive")) << testing::PrintToString(workstation.errors);
        ASSERT_TRUE(workstation.ViewImages("1 X 1")) << testing::PrintToString(workstation.errors);
        EXPECT_EQ(
            workstation.GetDocument().GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Included).size(),
            2u);
    }

    std::minstd_rand random;
    test::PracticeArchive archive{{.objects = {StudyFolder()}}};
    Workstation workstation;
};

} // namespace

TEST_F(InterruptedRoadTest, ByAnotherQuery) {
    for (int round = 0; round < GetRounds(); ++round) {
        GoAWhile();
        CheckThatAllIsWell();
    }
}

TEST_F(InterruptedRoadTest, ByACancel) {
    for (int round = 0; round < GetRounds(); ++round) {
        GoAWhile();
        workstation.GetDocument().GetOperations().CancelAllOperations();
        EXPECT_TRUE(workstation.GetDocument().GetQueries().IsIdle());
        CheckThatAllIsWell();
    }
}

TEST_F(InterruptedRoadTest, ByTheLossOfTheArchive) {
    for (int round = 0; round < GetRounds(); ++round) {
        GoAWhile();
        archive.Restart();
        UsePracticeArchive();
        CheckThatAllIsWell();
    }
}

TEST_F(InterruptedRoadTest, ByTheEndOfTheProgram) {
    for (int round = 0; round < GetRounds(); ++round) {
        GoAWhile();
        workstation.Close();
        workstation.Start();
        UsePracticeArchive();
    }
    CheckThatAllIsWell();
}
