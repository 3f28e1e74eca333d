#include "LumedraDataModel/Operations/AttributeWriter.h"

#include "LumedraDataModel/ArchiveWorkflowTest.h"
#include "LumedraDataModel/Operations/AttributeChange.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/FullDisk.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"

#include <QCoreApplication>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

namespace {

class AttributeWriterTest : public ArchiveWorkflowTest {
protected:
    AttributeWriterTest() {
        QueryWorkList();
        std::ranges::for_each(AttributeChange::FindLeftNotes(), &DiskNote::Done); // of other tests
    }

    DMDicomTreeElement& Study() { return *workList.GetStudies()[0]; }
    void Store(std::uint32_t tag, const std::string& value) {
        EXPECT_TRUE(writer.Store(Study(), tag, value, profile, [=, this](const DMException* failure) {
            ends.push_back(value + (failure ? " refused" : ""));
        }));
    }
    bool WaitForIdle() {
        return test::ProcessEventsUntil([this] { return writer.IsIdle(); });
    }
    std::vector<std::string> GetStoredValues() {
        std::vector<std::string> values;
        for (const auto& request : archive.Seen("request"))
            if (request["service"] == "set")
                values.push_back(request[request.Has("2E151061") ? "2E151061" : "00081030"]);
        return values;
    }

    void SendImagesOnceMore() { // as a device does
        test::ServerProcess device({"storescu", "+sd", "+r", "-aec", archive.AeTitle(), "127.0.0.1",
                                    std::to_string(archive.Port()), StudyFolder()});
        ASSERT_EQ(device.WaitForEnd(), 0) << device.Output();
    }
    bool IsStored(const std::string& tag, const std::string& value) {
        return std::ranges::any_of(archive.Seen("request"), [&](const auto& request) {
            return request["service"] == "annotate" && request[tag].find(value) != std::string::npos;
        });
    }

    void GoOnWithLastSession() {
        locations.Add(std::make_unique<DMArchiveLocation>(location));
        writer.GoOnWithLastSession(locations);
    }

    AttributeWriter writer{log};
    DMVectorManager<DMArchiveLocation> locations;
    std::vector<std::string> ends;
};

} // namespace

TEST_F(AttributeWriterTest, ValuesAreStoredInTheirOrderAndOnlyTheNewestOfThoseThatWait) {
    archive.Order("fault set delay 100");
    Store(tag::Diagnosed, "N");
    Store(tag::Diagnosed, "Y");
    Store(tag::StudyDescription, "Chest");
    Store(tag::Diagnosed, "R");
    EXPECT_THAT(ends, IsEmpty()) << "nobody waits for the archive";
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(GetStoredValues(), ElementsAre("N", "R", "Chest"));
    EXPECT_THAT(ends, ElementsAre("N", "Y", "R", "Chest"));
    EXPECT_EQ(Study().GetAttributeValue(tag::Diagnosed), "R");
    EXPECT_THAT(log.errorText, IsEmpty());
}

TEST_F(AttributeWriterTest, WhatTheArchiveRefusesIsTold) {
    archive.Order("fault set status 0x0112 times 1");
    Store(tag::Diagnosed, "Y");
    Store(tag::StudyDescription, "Chest");
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    EXPECT_THAT(log.errorText,
                AllOf(HasSubstr("Sample, Sophie"), HasSubstr("Diagnosed"), HasSubstr("does not have it any more")));
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(ends, ElementsAre("Y refused", "Chest"));
    EXPECT_EQ(Study().GetAttributeValue(tag::Diagnosed).value_or(""), "");
}

TEST_F(AttributeWriterTest, AnArchiveThatKeepsImagesOnlyIsNamedOnceNotForEachMeasurement) {
    archive.Order("fault annotate refuse");
    archive.Order("fault set refuse");
    for (DMDicomTreeElement* const image : GetImages())
        EXPECT_TRUE(writer.Store(*image, tag::GraphAttribute, "N", profile));
    ASSERT_TRUE(WaitForIdle());
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    EXPECT_THAT(log.errorText, HasSubstr("keeps images and reports only"));
    Store(tag::Diagnosed, "Y"); // a command is answered each time
    ASSERT_TRUE(WaitForNews(OperationNews::Error, 2));
    EXPECT_THAT(log.errorText, HasSubstr("Diagnosed"));
    EXPECT_EQ(std::ranges::count(log.news, OperationNews::Error), 2);
}

TEST_F(AttributeWriterTest, WhatAnArchiveCannotStoreIsThereAgainWhenItsImagesComeAnewInThisSession) {
    archive.Order("fault annotate refuse");
    const auto reload = [this] { // the elements forget what the user has done
        QueryWorkList();
        EXPECT_EQ(GetImages()[0]->GetAttributeValue(tag::PixPm).value_or(""), "");
        writer.Restore(workList, location);
        return GetImages()[0];
    };
    const auto store = [this](std::uint32_t tag, const std::string& value, const std::string& known) {
        writer.Store(*GetImages()[0], tag, value, profile, {}, known);
        ASSERT_TRUE(WaitForIdle());
    };
    store(tag::PixPm, "0.1\\0.1", "");
    store(tag::GraphAttribute, "N\r\nL 1 2 3 4\r\n~ =a.1\r\n~ a.1", "");
    store(tag::PixPm, "0.2\\0.2", "0.1\\0.1");
    EXPECT_EQ(reload()->GetAttributeValue(tag::PixPm), "0.2\\0.2");
    const auto annotations = reload()->GetAttributeValue(tag::GraphAttribute);
    EXPECT_THAT(annotations, testing::Optional(HasSubstr("L 1 2 3 4")));
    store(tag::GraphAttribute, "N\r\n~ a.1 a.2", *annotations);
    EXPECT_THAT(reload()->GetAttributeValue(tag::GraphAttribute).value_or(""), Not(HasSubstr("L 1 2 3 4")));

    EXPECT_TRUE(test::ProcessEventsUntil([] { return AttributeChange::FindLeftNotes().empty(); }))
        << "the next one knows nothing of it";
}

TEST_F(AttributeWriterTest, WhatWasPromisedToAnArchiveThatKeepsImagesOnlyIsToldByNameWhenItRefuses) {
    archive.Stop();
    for (DMDicomTreeElement* const image : GetImages())
        writer.Store(*image, tag::GraphAttribute, "N", profile);
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    ASSERT_THAT(log.errorText, HasSubstr("as soon as"));
    archive.Restart();
    archive.Order("fault annotate refuse");
    ASSERT_TRUE(WaitForNews(OperationNews::Error, 2));
    EXPECT_THAT(log.errorText, AllOf(HasSubstr("keeps images and reports only"), HasSubstr("Sample, Sophie")));
    EXPECT_TRUE(writer.IsIdle()) << "one message for all of them";
    EXPECT_THAT(AttributeChange::FindLeftNotes(), IsEmpty());
}

TEST_F(AttributeWriterTest, NothingIsPromisedToAnArchiveThatIsKnownToKeepImagesOnly) {
    DMDicomTreeElement& image = *GetImages()[0];
    archive.Order("fault annotate refuse");
    writer.Store(image, tag::GraphAttribute, "N", profile);
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    archive.Stop();
    writer.Store(image, tag::GraphAttribute, "N", profile);
    EXPECT_TRUE(writer.IsIdle()) << "the end of the program does not wait for it";
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return !writer.IsStoring(image, tag::GraphAttribute); }));
    Store(tag::Diagnosed, "Y");
    ASSERT_TRUE(WaitForNews(OperationNews::Error, 2));
    EXPECT_THAT(log.errorText, AllOf(HasSubstr("has not stored"), HasSubstr("Diagnosed"), HasSubstr("images and")));
    EXPECT_THAT(ends, ElementsAre("Y refused"));
    EXPECT_THAT(AttributeChange::FindLeftNotes(), IsEmpty());
}

TEST_F(AttributeWriterTest, DiagnosedIsPromisedToAnArchiveThatLacksAnnotationsOnly) {
    archive.Order("fault annotate refuse");
    Store(tag::Diagnosed, "N");
    ASSERT_TRUE(WaitForIdle());
    writer.Store(*GetImages()[0], tag::GraphAttribute, "N", profile);
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    archive.Stop();
    Store(tag::Diagnosed, "Y");
    ASSERT_TRUE(WaitForNews(OperationNews::Error, 2));
    EXPECT_THAT(log.errorText, AllOf(HasSubstr("as soon as"), HasSubstr("Diagnosed"), Not(HasSubstr("annotations"))));
    archive.Restart();
    EXPECT_TRUE(WaitForIdle());
    EXPECT_THAT(ends, ElementsAre("N", "Y"));
}

TEST_F(AttributeWriterTest, WhatTheArchiveRefusesIsNotSeenAsStoredInWhatHasComeAgainMeanwhile) {
    archive.Order("fault set delay 300");
    archive.Order("fault set status 0x0112 times 2");
    Study().SetAttributeValue(tag::StudyDescription, "Thorax");
    Study().RemoveAttribute(tag::Diagnosed);
    Store(tag::StudyDescription, "Chest");
    Store(tag::Diagnosed, "Y");
    for (int query = 0; query < 2; ++query)
        writer.Restore(workList, *profile.GetArchiveLocation());
    EXPECT_EQ(Study().GetAttributeValue(tag::StudyDescription), "Chest") << "the user has seen it there";
    EXPECT_EQ(Study().GetAttributeValue(tag::Diagnosed), "Y");
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(ends, ElementsAre("Chest refused", "Y refused"));
    EXPECT_EQ(Study().GetAttributeValue(tag::StudyDescription), "Thorax");
    EXPECT_FALSE(Study().HasAttribute(tag::Diagnosed));
}

TEST_F(AttributeWriterTest, AMarkFollowsItsImageToAnotherPatient) {
    auto& image = *GetImages()[0];
    archive.Order("fault find status 0xA700 times 2"); // it is asked again without the patient
    writer.Store(image, tag::GraphAttribute, "N\r\nL 1 2 3 4\r\n~ =a.1\r\n~ a.1", profile);
    DMDicomAttributesContainer move;
    move.SetAttributeValue(tag::PatientID, "OTHER");
    move.SetAttributeValue(tag::SOPInstanceUID, image.GetAttributeValue(tag::SOPInstanceUID).value_or("") + "\\");
    std::string transaction, newStudy;
    DMLumedraWorkflow::MoveImages(move, location, transaction, newStudy);
    EXPECT_NE(newStudy, "");
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(image.GetAttributeValue(tag::GraphAttribute), testing::Optional(HasSubstr("L 1 2 3 4")));
}

TEST_F(AttributeWriterTest, AMarkWhoseImageIsGoneHoldsUpNoOtherAndIsToldOnce) {
    auto &gone = *GetImages()[0], &image = *GetImages()[1];
    workflow.DeleteImages({&gone}, profile, false);
    observer->WaitWhileRunning();
    const std::string mark = "N\r\nL 1 2 3 4\r\n~ =a.1\r\n~ a.1";
    writer.Store(gone, tag::GraphAttribute, mark, profile);
    writer.Store(image, tag::GraphAttribute, mark, profile);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !writer.IsStoring(image, tag::GraphAttribute); }, 2s));
    EXPECT_TRUE(writer.IsStoring(gone, tag::GraphAttribute)) << "quality control may be at work on it";
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return writer.IsIdle(); }, 40s));
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    EXPECT_THAT(log.errorText,
                AllOf(HasSubstr("Sample, Sophie"), HasSubstr("annotations"), HasSubstr("does not have it any more")));
    EXPECT_THAT(AttributeChange::FindLeftNotes(), SizeIs(1)) << "the next session looks at the other one only";
}

// The archive has told the image anew before it had the first mark.
TEST_F(AttributeWriterTest, MarksFromBeforeAndAfterAnImageCameAnewAreBothStored) {
    auto& image = *GetImages()[0];
    archive.Stop();
    writer.Store(image, tag::GraphAttribute, "N\r\nL 1 2 3 4\r\n~ =a.1\r\n~ a.1", profile);
    writer.Store(image, tag::GraphAttribute, "N\r\nL 5 6 7 8\r\n~ =b.1\r\n~ b.1", profile);
    archive.Restart();
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(image.GetAttributeValue(tag::GraphAttribute),
                testing::Optional(AllOf(HasSubstr("L 1 2 3 4"), HasSubstr("L 5 6 7 8"))));
}

TEST_F(AttributeWriterTest, AnArchiveThatCannotBeReachedGetsItsValuesLater) {
    archive.Stop();
    Store(tag::Diagnosed, "Y");
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    EXPECT_THAT(log.errorText, AllOf(HasSubstr("as soon as"), HasSubstr("Sample, Sophie")));
    EXPECT_THAT(writer.DescribeWaiting(), ElementsAre(HasSubstr("Diagnosed")));
    archive.Restart();
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(GetStoredValues(), ElementsAre("Y"));
    EXPECT_THAT(ends, ElementsAre("Y"));
}

TEST_F(AttributeWriterTest, AnArchiveThatIsBusyOrFullGetsItsValuesLaterWithoutAWord) {
    archive.Order("fault set status 0xA700 times 1");
    Store(tag::Diagnosed, "Y");
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(ends, ElementsAre("Y"));
    EXPECT_THAT(log.errorText, IsEmpty());
}

TEST_F(AttributeWriterTest, AnArchiveThatHasRefusedOnceGetsItsValuesLaterWhenItIsBusy) {
    archive.Order("fault set refuse times 1");
    Store(tag::StudyDescription, "Chest");
    ASSERT_TRUE(WaitForIdle());
    archive.Order("fault set status 0xA700 times 1");
    Store(tag::StudyDescription, "Knee");
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(ends, ElementsAre("Chest refused", "Knee"));
}

TEST_F(AttributeWriterTest, AnArchiveThatHangsHoldsUpNoOther) {
    const test::PracticeArchive other({.objects = {StudyFolder()}});
    DMArchiveLocation otherLocation("Other", "127.0.0.1", other.AeTitle(), other.Port(), ArchiveLocationType::Archive,
                                    "", false, 0);
    const DMPACSProfile otherProfile("Other", &otherLocation, nullptr, nullptr, DMSelectionFilter(), false, true,
                                     false);
    archive.Suspend();
    Store(tag::Diagnosed, "Y");
    bool isStored = false;
    writer.Store(Study(), tag::Diagnosed, "N", otherProfile, [&](const auto* failure) { isStored = !failure; });
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return isStored; }));
    EXPECT_THAT(writer.DescribeWaiting(), ElementsAre(HasSubstr("Practice")));
    archive.Resume();
    EXPECT_TRUE(WaitForIdle());
}

// It may have been killed.
TEST_F(AttributeWriterTest, WhatTheArchiveHasNotGotIsStoredByTheNextSession) {
    Study().SetAttributeValue(tag::Diagnosed, "N");
    Store(tag::Diagnosed, "N");
    ASSERT_TRUE(WaitForIdle());
    archive.Stop();
    {
        AttributeWriter lastSession(log);
        lastSession.Store(Study(), tag::Diagnosed, "R", profile);
        lastSession.Store(Study(), tag::Diagnosed, "Y", profile);
        lastSession.Store(Study(), tag::StudyDescription, "Chest", profile);
    }
    archive.Restart();
    archive.Order("forget");
    GoOnWithLastSession();
    Study().SetAttributeValue(tag::Diagnosed, "");
    writer.Restore(workList, *profile.GetArchiveLocation());
    EXPECT_EQ(Study().GetAttributeValue(tag::Diagnosed), "Y") << "the user has seen it there";
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(GetStoredValues(), ElementsAre("R", "Y", "Chest"));
    GoOnWithLastSession();
    EXPECT_TRUE(writer.IsIdle());
    EXPECT_THAT(log.errorText, IsEmpty());
}

TEST_F(AttributeWriterTest, AnArchiveThatHasMovedGetsWhatTheLastSessionCouldNotStore) {
    DMArchiveLocation& location = *profile.GetArchiveLocation();
    locations.Add(std::make_unique<DMArchiveLocation>(location));
    location.SetPort(9);
    AttributeWriter(log).Store(Study(), tag::Diagnosed, "Y", profile);
    writer.GoOnWithLastSession(locations);
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(GetStoredValues(), ElementsAre("Y"));
}

// The studies of the former archive are still on their way to its successor.
TEST_F(AttributeWriterTest, WhatHasMovedToAnArchiveWaitsThereForItsStudy) {
    locations.Add(std::make_unique<DMArchiveLocation>(location));
    location.SetPort(9);
    AttributeWriter(log).Store(Study(), tag::Diagnosed, "Y", profile);
    archive.Order("forget");
    archive.Order("fault find status 0x0000 times 8"); // it finds nothing, and is asked twice for each try
    writer.GoOnWithLastSession(locations);
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return archive.Seen("answer").size() == 8; }, 40s));
    test::ProcessEventsUntil([] { return false; }, 1s); // the last one arrives
    EXPECT_THAT(writer.Finish(10s), IsEmpty());
    EXPECT_THAT(GetStoredValues(), ElementsAre("Y"));
    EXPECT_THAT(log.errorText, IsEmpty());
}

// That may take days, in which the program ends and starts again.
TEST_F(AttributeWriterTest, WhatWaitsForAStudyThatIsToComeToItsNewArchiveIsLeftForTheNextSession) {
    locations.Add(std::make_unique<DMArchiveLocation>(location));
    location.SetPort(9);
    AttributeWriter(log).Store(Study(), tag::Diagnosed, "Y", profile);
    AttributeWriter(log).Store(Study(), tag::StudyDescription, "Chest", profile);
    archive.Order("fault find status 0x0000"); // it finds nothing
    for (int session = 0; session < 2; ++session) {
        AttributeWriter formerSession(log);
        formerSession.GoOnWithLastSession(locations);
        const auto start = std::chrono::steady_clock::now();
        EXPECT_THAT(formerSession.Finish(1min), SizeIs(2));
        EXPECT_LT(std::chrono::steady_clock::now() - start, 20s) << "nobody waits for days";
    }
    auto fields = AttributeChange::FindLeftNotes().front().GetFields();
    EXPECT_TRUE(AttributeChange(AttributeChange::FindLeftNotes().front()).HasMovedLately());
    fields["Moved"] = std::to_string(std::stoi(fields["Moved"]) - 14);
    const DiskNote old("Changes", fields);
    EXPECT_FALSE(AttributeChange(old).HasMovedLately()) << "it will not come any more";
    old.Done();

    archive.Order("clear");
    writer.GoOnWithLastSession(locations);
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(GetStoredValues(), ElementsAre("Y", "Chest"));
    EXPECT_THAT(log.errorText, IsEmpty());
}

TEST_F(AttributeWriterTest, WhatADiskWithoutRoomCannotKeepIsPromisedToNobody) {
    archive.Stop();
    {
        const test::FullDisk disk;
        AttributeWriter session(log);
        session.Store(Study(), tag::Diagnosed, "Y", profile);
        ASSERT_TRUE(WaitForNews(OperationNews::Error));
        EXPECT_THAT(log.errorText,
                    AllOf(HasSubstr("as soon as the archive can be reached"), HasSubstr("cannot be kept")));
        const test::ScriptedMessageBoxes boxes{platform::IDRETRY, platform::IDCANCEL};
        EXPECT_THAT(session.Finish(0s), IsEmpty());
        EXPECT_THAT(boxes.Texts(), testing::Each(AllOf(HasSubstr("cannot be kept"), HasSubstr("Diagnosed"))));
        EXPECT_THAT(boxes.Texts(), SizeIs(2));
    }
    EXPECT_THAT(AttributeChange::FindLeftNotes(), IsEmpty());
}

TEST_F(AttributeWriterTest, WhatHadNoRoomOnTheDiskIsKeptForTheNextSessionWhenThereIsSomeAtTheEnd) {
    archive.Stop();
    {
        AttributeWriter lastSession(log);
        {
            const test::FullDisk disk;
            lastSession.Store(Study(), tag::Diagnosed, "Y", profile);
        }
        EXPECT_THAT(lastSession.Finish(0s), ElementsAre(HasSubstr("Diagnosed")));
    }
    archive.Restart();
    GoOnWithLastSession();
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(GetStoredValues(), ElementsAre("Y"));
}

TEST_F(AttributeWriterTest, WhatWaitsForAnArchiveThatHasBeenRemovedIsToldAtTheNextStartAndNeverAgain) {
    auto successor = std::make_unique<DMArchiveLocation>(location);
    successor->SetName("Successor");
    successor->SetAETitle("SUCCESSOR");
    locations.Add(std::move(successor));
    archive.Stop();
    {
        AttributeWriter lastSession(log);
        lastSession.Store(Study(), tag::Diagnosed, "Y", profile);
        lastSession.FollowArchives(locations);
        EXPECT_THAT(lastSession.Finish(10s), IsEmpty()) << "it is in nobody's way";
        EXPECT_THAT(AttributeChange::FindLeftNotes(), SizeIs(1)) << "it may be entered anew";
    }
    writer.GoOnWithLastSession(locations);
    EXPECT_THAT(log.errorText, AllOf(HasSubstr("Sample, Sophie"), HasSubstr("Diagnosed"), HasSubstr("removed")));
    EXPECT_TRUE(writer.IsIdle());
    EXPECT_THAT(AttributeChange::FindLeftNotes(), IsEmpty());
}

// A new archive gets the name, while the old one goes on under another.
TEST_F(AttributeWriterTest, WhatWaitsStaysWithAnArchiveThatIsCalledOtherwiseByNow) {
    auto former = std::make_unique<DMArchiveLocation>(location);
    former->SetName("Former");
    locations.Add(std::move(former));
    auto successor = std::make_unique<DMArchiveLocation>(location);
    successor->SetPort(9);
    locations.Add(std::move(successor));
    archive.Suspend();
    Store(tag::Diagnosed, "Y");
    writer.FollowArchives(locations);
    EXPECT_THAT(writer.DescribeWaiting(), ElementsAre(HasSubstr("(archive Former)")));
    archive.Resume();
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(GetStoredValues(), ElementsAre("Y"));
}

TEST_F(AttributeWriterTest, WhatWaitsFollowsItsArchiveAndGoesToNobodyElseAtTheFormerAddress) {
    test::PracticeArchive atFormerAddress({.objects = {StudyFolder()}});
    const DMArchiveLocation present = location;
    locations.Add(std::make_unique<DMArchiveLocation>(present));
    location.SetPort(atFormerAddress.Port());
    auto somebodyElse = std::make_unique<DMArchiveLocation>(location);
    somebodyElse->SetName("Somebody Else");
    somebodyElse->SetAETitle("ELSE");
    locations.Add(std::move(somebodyElse));
    atFormerAddress.Suspend();
    auto& image = *GetImages()[0];
    Store(tag::Diagnosed, "N"); // on its way
    Store(tag::Diagnosed, "Y");
    Store(tag::StudyDescription, "Chest");
    writer.Store(image, tag::GraphAttribute, "N\r\nL 1 2 3 4\r\n~ =a.1\r\n~ a.1", profile);

    writer.FollowArchives(locations);
    Study().SetAttributeValue(tag::Diagnosed, "");
    writer.Restore(workList, location);
    EXPECT_EQ(Study().GetAttributeValue(tag::Diagnosed), "");
    writer.Restore(workList, present);
    EXPECT_EQ(Study().GetAttributeValue(tag::Diagnosed), "Y") << "the user has seen it there";
    writer.FollowArchives(locations); // changes nothing any more
    ASSERT_TRUE(WaitForIdle());
    atFormerAddress.Resume();
    EXPECT_THAT(GetStoredValues(), ElementsAre("N", "Y", "Chest"));
    EXPECT_THAT(ends, ElementsAre("N", "Y", "Chest"));
    EXPECT_THAT(image.GetAttributeValue(tag::GraphAttribute), testing::Optional(HasSubstr("L 1 2 3 4")));
    EXPECT_THAT(log.errorText, IsEmpty());
    EXPECT_THAT(AttributeChange::FindLeftNotes(), SizeIs(1)) << "the mark is looked at once more";
    for (const auto& request : atFormerAddress.Seen("request"))
        EXPECT_THAT(request["service"], Not(testing::AnyOf("set", "annotate")));
}

TEST_F(AttributeWriterTest, WhatADeviceHasTakenAwayBySendingAnImageOnceMoreComesBack) {
    auto& image = *GetImages()[0];
    locations.Add(std::make_unique<DMArchiveLocation>(location));
    writer.Store(image, tag::GraphAttribute, "N\r\nL 1 2 3 4\r\n~ =a.1\r\nL 5 6 7 8\r\n~ =a.1\r\n~ a.1", profile);
    writer.Store(image, tag::PixPm, "0.1\\0.1", profile, {}, "");
    ASSERT_TRUE(WaitForIdle());
    {
        AttributeWriter colleague(log);
        colleague.Store(image, tag::GraphAttribute, "N\r\nL 1 2 3 4\r\n~ =a.1\r\n~ a.1 b.1", profile);
        ASSERT_TRUE(test::ProcessEventsUntil([&] { return colleague.IsIdle(); }));
        AttributeChange::FindLeftNotes().back().Done(); // on another workstation, which is off by now
    }
    const auto lookUntil = [&](const auto& isOver) { // as each session does at its beginning
        archive.Order("forget");
        AttributeWriter session(log);
        session.GoOnWithLastSession(locations);
        EXPECT_TRUE(session.IsStoring(image, tag::GraphAttribute));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return isOver(session); }));
    };
    lookUntil([&](const auto& session) { return !session.IsStoring(image, tag::GraphAttribute); });

    SendImagesOnceMore();
    lookUntil([&](const auto&) { return IsStored("2E151069", "L 1 2 3 4") && IsStored("2E15106B", "0.1\\0.1"); });
    EXPECT_FALSE(IsStored("2E151069", "L 5 6 7 8")) << "which a colleague has deleted";
    EXPECT_THAT(log.errorText, IsEmpty());
}

// Else the lengths are wrong until his workstation is there again.
TEST_F(AttributeWriterTest, MeasurementsComeBackWithTheCalibrationOfAColleague) {
    auto& image = *GetImages()[0];
    locations.Add(std::make_unique<DMArchiveLocation>(location));
    const auto calibrate = [&](const std::string& size, const std::string& former) {
        const auto known = AttributeChange::FindLeftNotes().size();
        AttributeWriter colleague(log);
        colleague.Store(image, tag::PixPm, size, profile, {}, former);
        ASSERT_TRUE(test::ProcessEventsUntil([&] { return colleague.IsIdle(); }));
        ASSERT_THAT(AttributeChange::FindLeftNotes(), SizeIs(known + 1));
        AttributeChange::FindLeftNotes().back().Done(); // on another workstation, which is off by now
    };
    const auto isKnown = [](const std::string& size) {
        return std::ranges::any_of(AttributeChange::FindLeftNotes(),
                                   [&](const auto& note) { return note.Get("Value") == size; });
    };
    calibrate("0.1\\0.1", "");
    {
        AttributeWriter session(log);
        session.Store(image, tag::GraphAttribute, "N\r\nL 1 2 3 4\r\n~ =a.1\r\n~ a.1", profile);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return session.IsIdle(); }));
        EXPECT_TRUE(isKnown("0.1\\0.1"));
    }
    calibrate("0.2\\0.2", "0.1\\0.1");
    {
        AttributeWriter session(log);
        session.GoOnWithLastSession(locations);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return isKnown("0.2\\0.2") && !isKnown("0.1\\0.1"); }));
    }

    SendImagesOnceMore();
    archive.Order("forget");
    AttributeWriter session(log);
    session.GoOnWithLastSession(locations);
    EXPECT_TRUE(test::ProcessEventsUntil(
        [&] { return IsStored("2E151069", "L 1 2 3 4") && IsStored("2E15106B", "0.2\\0.2"); }));
    EXPECT_FALSE(IsStored("2E15106B", "0.1\\0.1"));
    EXPECT_THAT(log.errorText, IsEmpty());
}

// A colleague has calibrated it since.
TEST_F(AttributeWriterTest, ACalibrationThatIsOnlyLookedAtGivesWayToAnyOther) {
    auto& image = *GetImages()[0];
    locations.Add(std::make_unique<DMArchiveLocation>(location));
    writer.Store(image, tag::PixPm, "0.1\\0.1", profile, {}, "");
    ASSERT_TRUE(WaitForIdle());
    AttributeWriter colleague(log), session(log);
    image.SetAttributeValue(tag::PixPm, "0.2\\0.2");
    colleague.Store(image, tag::PixPm, "0.2\\0.2", profile, {}, "0.1\\0.1");
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return colleague.IsIdle(); }));
    archive.Order("forget");
    session.GoOnWithLastSession(locations);
    session.Restore(workList, location);
    EXPECT_EQ(image.GetAttributeValue(tag::PixPm), "0.2\\0.2");
    archive.WaitForSeen("request", 2);
    EXPECT_TRUE(std::ranges::none_of(archive.Seen("request"),
                                     [](const auto& request) { return request["service"] == "annotate"; }));
    EXPECT_THAT(log.errorText, IsEmpty());
}

TEST_F(AttributeWriterTest, ACalibrationThatTheImageHasAlreadyIsStoredByTheNextSession) {
    auto& image = *GetImages()[0];
    const auto calibrate = [&](AttributeWriter& session, const std::string& size) {
        const auto former = image.GetAttributeValue(tag::PixPm);
        image.SetAttributeValue(tag::PixPm, size);
        session.Store(image, tag::PixPm, size, profile, {}, former);
    };
    calibrate(writer, "0.1\\0.1");
    ASSERT_TRUE(WaitForIdle());
    archive.Stop();
    {
        AttributeWriter lastSession(log);
        calibrate(lastSession, "0.2\\0.2");
    }
    archive.Restart();
    archive.Order("forget");
    GoOnWithLastSession();
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(log.errorText, IsEmpty());
    const auto requests = archive.Seen("request");
    EXPECT_TRUE(std::ranges::any_of(
        requests, [](const auto& sent) { return sent["service"] == "annotate" && sent["2E15106B"] == "0.2\\0.2"; }));
}

// It told the name of the change beside the annotations, not in them.
TEST_F(AttributeWriterTest, AMarkThatAnOlderVersionHasNotedIsStored) {
    AttributeWriter(log).Store(*GetImages()[0], tag::GraphAttribute, "N\r\nL 1 2 3 4", profile);
    const DiskNote note = AttributeChange::FindLeftNotes().back();
    auto fields = note.GetFields();
    note.Done();
    auto name = fields.extract("Change 1000 ");
    name.key() += "3f9a.1";
    fields.insert(std::move(name));
    DiskNote("Changes", fields);
    GoOnWithLastSession();
    ASSERT_TRUE(WaitForIdle());
    EXPECT_TRUE(std::ranges::any_of(archive.Seen("request"), [](const auto& request) {
        return request["2E151069"] == "N\r\nL 1 2 3 4\r\n~ =3f9a.1\r\n~ 3f9a.1";
    }));
}

TEST_F(AttributeWriterTest, ACalibrationReplacesNoneThatItsReaderHasNotSeen) {
    auto& image = *GetImages()[0];
    const auto calibrate = [&](AttributeWriter& reader, const std::string& former, const std::string& size) {
        image.SetAttributeValue(tag::PixPm, size);
        reader.Store(image, tag::PixPm, size, profile, {}, former);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.IsIdle(); }));
        return image.GetAttributeValue(tag::PixPm);
    };
    const std::string atFirst = image.GetAttributeValue(tag::PixPm).value_or("");
    AttributeWriter colleague(log);
    EXPECT_EQ(calibrate(colleague, atFirst, "0.1\\0.1"), "0.1\\0.1");
    EXPECT_THAT(log.errorText, IsEmpty());
    EXPECT_EQ(calibrate(writer, atFirst, "0.2\\0.2"), "0.1\\0.1") << "which counts for both";
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    EXPECT_THAT(log.errorText, AllOf(HasSubstr("calibration"), HasSubstr("somebody else")));
    EXPECT_EQ(calibrate(writer, "0.1\\0.1", "0.2\\0.2"), "0.2\\0.2") << "now he knows";
}

TEST_F(AttributeWriterTest, ALateValueReplacesNoNewerOneOfSomebodyElse) {
    archive.Order("fault set status 0xA700 times 1");
    Store(tag::Diagnosed, "N");
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return !GetStoredValues().empty(); }));
    AttributeWriter colleague(log);
    colleague.Store(Study(), tag::Diagnosed, "Y", profile);
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    EXPECT_THAT(log.errorText, AllOf(HasSubstr("Diagnosed"), HasSubstr("somebody else")));
    EXPECT_THAT(ends, ElementsAre("N refused"));
    EXPECT_THAT(GetStoredValues(), ElementsAre("N", "Y"));
}

TEST_F(AttributeWriterTest, TheNextSessionOverwritesNothingOfOthers) {
    Study().SetAttributeValue(tag::StudyDescription, "Thorax");
    AttributeWriter(log).Store(Study(), tag::StudyDescription, "Chest", profile);
    GoOnWithLastSession(); // by now it is called otherwise
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    EXPECT_THAT(log.errorText, AllOf(HasSubstr("Sample, Sophie"), HasSubstr("StudyDescription"), HasSubstr("else")));
    EXPECT_THAT(GetStoredValues(), IsEmpty());
    GoOnWithLastSession();
    EXPECT_TRUE(writer.IsIdle());
}

TEST_F(AttributeWriterTest, TheElementMayGoMeanwhile) {
    archive.Order("fault set delay 100");
    Store(tag::Diagnosed, "N");
    Store(tag::StudyDescription, "Chest");
    workList.RemoveAllChildren();
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(GetStoredValues(), ElementsAre("N", "Chest"));
}

TEST_F(AttributeWriterTest, TheEndHandsBackWhatIsNotStored) {
    EXPECT_THAT(writer.Finish(0ms), IsEmpty());
    Store(tag::Diagnosed, "N");
    EXPECT_THAT(writer.Finish(10s), IsEmpty());
    archive.Order("fault set silence");
    Store(tag::Diagnosed, "Y");
    Store(tag::StudyDescription, "Chest");
    const auto start = std::chrono::steady_clock::now();
    EXPECT_THAT(writer.Finish(100ms), ElementsAre(HasSubstr("Diagnosed"), HasSubstr("StudyDescription")));
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
    EXPECT_TRUE(writer.IsIdle());
    EXPECT_THAT(ends, ElementsAre("N"));
}

TEST_F(AttributeWriterTest, TheEndPromisesNothingForLater) {
    archive.Stop();
    Store(tag::Diagnosed, "Y");
    EXPECT_THAT(writer.Finish(1s), ElementsAre(HasSubstr("Diagnosed")));
    QCoreApplication::processEvents();
    EXPECT_THAT(log.errorText, IsEmpty());
}
