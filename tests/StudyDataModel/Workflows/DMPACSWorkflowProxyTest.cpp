#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Workflows/WorkflowTest.h"
#include "Support/Waiting.h"

#include <random>

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

using namespace std::chrono_literals;

class DMPACSWorkflowProxyTest : public WorkflowTest {
protected:
    DMPACSWorkflowProxyTest() { Query(workList); }

    Observer Start(DMDicomTreeElement& element) {
        auto observer = StartObserver();
        DMPACSWorkflowProxy::Query(element, observer, Profile(Location()));
        return observer;
    }
};

void ProcessEventsFor(std::chrono::microseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    test::ProcessEventsUntil([=] { return std::chrono::steady_clock::now() > end; });
}

} // namespace

TEST_F(DMPACSWorkflowProxyTest, LargeImagesAreLoadedOneAfterTheOther) {
    for (const std::string modality : {"CT", "MG"}) {
        Query(workList);
        const auto images = GetImages();
        ASSERT_GT(images.size(), 2u);
        archive.Order("forget");
        archive.Order("fault image delay 50");
        std::vector<Observer> observers;
        for (auto* image : images) {
            image->GetParent()->SetAttributeValue(tag::Modality, modality);
            observers.push_back(Start(*image));
        }
        for (const auto& observer : observers)
            Wait(observer);
        const auto associations = ValuesOf(archive.Seen("request"), "association");
        const std::set<std::string> differentOnes(associations.begin(), associations.end());
        EXPECT_EQ(differentOnes.size() > 1, modality == "CT");
        archive.Order("clear");
    }
}

TEST_F(DMPACSWorkflowProxyTest, ACancelReachesWhatRunsAndWhatStillWaitsButNoOtherOperation) {
    archive.Order("forget");
    archive.Order("fault find silence times 1");
    const std::vector<Observer> observers{Start(workList), Start(workList), Start(workList)};
    archive.WaitForSeen("request", 1);
    for (const int cancelled : {1, 0})
        observers[cancelled]->Cancel();
    Wait(observers[2]);
    EXPECT_THAT(observers[2]->results, ElementsAre(&workList));
    for (const int cancelled : {1, 0}) {
        EXPECT_THAT(observers[cancelled]->results, IsEmpty());
        EXPECT_THAT(observers[cancelled]->errors, IsEmpty());
        EXPECT_EQ(observers[cancelled]->openProgress, 0);
    }
    EXPECT_THAT(archive.Seen("request"), SizeIs(testing::Gt(1u)));
}

// Nothing waits behind something that may take long, and cancels reach each pool.
TEST_F(DMPACSWorkflowProxyTest, SilentOperationsHoldUpNoneOfAnotherKind) {
    archive.Order("forget");
    archive.Order("fault image silence");
    archive.Order("fault set silence");
    const auto images = GetImages();
    images[0]->GetParent()->SetAttributeValue(tag::Modality, "MG");
    const std::vector<Observer> silent{Start(*images[0]), StartObserver()};
    DMPACSWorkflowProxy::Set(*images[0], tag::Diagnosed, "Y", silent[1], Profile(Location()));
    archive.WaitForSeen("request", 2);
    EXPECT_THAT(Query(*workList.GetStudies()[0])->results, SizeIs(1));
    for (const auto& observer : silent) {
        EXPECT_TRUE(observer->IsRunning());
        observer->Cancel();
    }
}

TEST_F(DMPACSWorkflowProxyTest, NeedsAnObserverAndALocation) {
    EXPECT_THROW(DMPACSWorkflowProxy::Query(workList, nullptr, Profile(Location())), DMException);
    EXPECT_THROW(DMPACSWorkflowProxy::Query(workList, StartObserver(), {nullptr, nullptr, DMSelectionFilter()}),
                 DMException);
}

// Whatever happens while archives are busy: every operation ends, none reports after it was cancelled, and the next
// query works.
TEST_F(DMPACSWorkflowProxyTest, OperationsEndCleanlyAtAnyMoment) {
    workList.SetRemovalHandler([](const DMDicomTreeElement&) { EXPECT_TRUE(platform::IsUserInterfaceThread()); });
    std::mt19937 random(4711);
    const auto choose = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    std::vector<Observer> observers;
    const std::vector<std::function<void()>> disturbances{
        [&] { std::ranges::for_each(observers, &RecordingObserver::Cancel); },
        [&] { workList.RemoveAllChildren(); },
        [&] { archive.Order("fault any drop " + std::to_string(choose(4)) + " times 1"); },
        [&] { archive.Order("fault any abort " + std::to_string(choose(4)) + " times 1"); },
        [] {},
    };
    std::vector<std::pair<Observer, std::size_t>> cancelled; // with the number of their results
    for (int round = 0; round < 200; ++round) {
        observers.clear();
        for (auto* image : GetImages())
            observers.push_back(Start(*image));
        if (choose(2) == 0)
            observers.push_back(Start(workList));
        else if (const auto patients = workList.GetPatients(); !patients.empty())
            observers.push_back(Start(*patients.front()));
        ProcessEventsFor(std::chrono::microseconds(choose(20000)));
        const int disturbance = choose(static_cast<int>(disturbances.size()));
        disturbances[static_cast<std::size_t>(disturbance)]();
        if (disturbance == 0)
            for (const auto& observer : observers)
                cancelled.emplace_back(observer, observer->results.size());
        observers.push_back(Start(workList));
        for (const auto& observer : observers)
            Wait(observer);
        archive.Order("clear");
    }
    for (const auto& [observer, results] : cancelled)
        EXPECT_THAT(observer->results, SizeIs(results));
    EXPECT_THAT(Query(workList)->results, ElementsAre(&workList));
    EXPECT_THAT(workList.GetPatients(), SizeIs(3));
}

TEST_F(DMPACSWorkflowProxyTest, AnArchiveMayGoAndComeBackAtAnyMoment) {
    std::mt19937 random(4711);
    for (int round = 0; round < 10; ++round) {
        std::vector<Observer> observers{Start(workList)};
        for (auto* image : GetImages())
            observers.push_back(Start(*image));
        ProcessEventsFor(std::chrono::microseconds(random() % 20000));
        archive.Restart();
        for (const auto& observer : observers)
            Wait(observer);
        EXPECT_THAT(Query(workList)->results, ElementsAre(&workList));
    }
}
