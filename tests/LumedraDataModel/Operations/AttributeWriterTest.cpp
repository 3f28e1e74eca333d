#include "LumedraDataModel/Operations/AttributeWriter.h"

#include "LumedraDataModel/ArchiveWorkflowTest.h"
#include "LumedraDataModel/Operations/AttributeChange.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/FullDisk.h"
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
    EXPECT_THAT(ends, ElementsAre("N", "R", "Chest"));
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

TEST_F(AttributeWriterTest, AnArchiveThatKeepsImagesOnlyIsNamedOnceASession) {
    archive.Stop();
    for (int mark = 0; mark < 40; ++mark)
        for (DMDicomTreeElement* const image : GetImages())
            writer.Store(*image, tag::GraphAttribute, "N\r\nC 9 9 " + std::to_string(mark + 1), profile);
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    EXPECT_THAT(log.errorText, HasSubstr("as soon as"));
    archive.Restart();
    archive.Order("fault annotate refuse");
    archive.Order("fault set refuse");
    Store(tag::Diagnosed, "Y");
    ASSERT_TRUE(WaitForIdle());
    ASSERT_TRUE(WaitForNews(OperationNews::Error, 2));
    EXPECT_THAT(log.errorText, HasSubstr("keeps images and reports only"));
    writer.Store(*GetImages()[0], tag::PixPm, "0.2\\0.2", profile);
    ASSERT_TRUE(WaitForIdle());
    QCoreApplication::processEvents();
    EXPECT_EQ(std::ranges::count(log.news, OperationNews::Error), 2);
    EXPECT_EQ(Study().GetAttributeValue(tag::Diagnosed), "Y") << "as long as the session lasts";
    EXPECT_THAT(AttributeChange::FindLeftNotes(), IsEmpty());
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
    store(tag::GraphAttribute, "N\r\nL 1 2 3 4", "");
    store(tag::PixPm, "0.2\\0.2", "0.1\\0.1");
    EXPECT_EQ(reload()->GetAttributeValue(tag::PixPm), "0.2\\0.2");
    const auto annotations = reload()->GetAttributeValue(tag::GraphAttribute);
    EXPECT_THAT(annotations, testing::Optional(HasSubstr("L 1 2 3 4")));
    store(tag::GraphAttribute, "", *annotations);
    EXPECT_THAT(reload()->GetAttributeValue(tag::GraphAttribute).value_or(""), Not(HasSubstr("L 1 2 3 4")));

    EXPECT_TRUE(test::ProcessEventsUntil([] { return AttributeChange::FindLeftNotes().empty(); }))
        << "the next one knows nothing of it";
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
    EXPECT_EQ(Study().GetAttributeValue(tag::Diagnosed).value_or(""), "");
}

TEST_F(AttributeWriterTest, AMarkFollowsItsImageToAnotherPatient) {
    auto& image = *GetImages()[0];
    DMDicomAttributesContainer move;
    move.SetAttributeValue(tag::PatientID, "OTHER");
    move.SetAttributeValue(tag::SOPInstanceUID, image.GetAttributeValue(tag::SOPInstanceUID).value_or("") + "\\");
    std::string transaction, newStudy;
    DMLumedraWorkflow::MoveImages(move, location, transaction, newStudy);
    EXPECT_NE(newStudy, "");
    writer.Store(image, tag::GraphAttribute, "N\r\nL 1 2 3 4", profile);
    ASSERT_TRUE(WaitForIdle());
    EXPECT_EQ(image.GetAttributeValue(tag::GraphAttribute), "N\r\nL 1 2 3 4");
    EXPECT_THAT(log.errorText, IsEmpty());
}

TEST_F(AttributeWriterTest, AMarkWhoseImageIsGoneHoldsUpNoOtherAndIsToldOnce) {
    auto &gone = *GetImages()[0], &image = *GetImages()[1];
    workflow.DeleteImages({&gone}, profile, false);
    observer->WaitWhileRunning();
    const std::string mark = "N\r\nL 1 2 3 4";
    writer.Store(gone, tag::GraphAttribute, mark, profile);
    writer.Store(image, tag::GraphAttribute, mark, profile);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !writer.IsStoring(image, tag::GraphAttribute); }, 2s));
    EXPECT_TRUE(writer.IsStoring(gone, tag::GraphAttribute)) << "quality control may be at work on it";
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return writer.IsIdle(); }, 40s));
    ASSERT_TRUE(WaitForNews(OperationNews::Error));
    EXPECT_THAT(log.errorText,
                AllOf(HasSubstr("Sample, Sophie"), HasSubstr("annotations"), HasSubstr("does not have it any more")));
    EXPECT_THAT(AttributeChange::FindLeftNotes(), IsEmpty());
}

// The archive has told the image anew before it had the first mark.
TEST_F(AttributeWriterTest, MarksFromBeforeAndAfterAnImageCameAnewAreBothStored) {
    auto& image = *GetImages()[0];
    archive.Stop();
    writer.Store(image, tag::GraphAttribute, "N\r\nL 1 2 3 4", profile, {}, "");
    writer.Store(image, tag::GraphAttribute, "N\r\nL 5 6 7 8", profile, {}, "");
    archive.Restart();
    ASSERT_TRUE(WaitForIdle());
    EXPECT_THAT(image.GetAttributeValue(tag::GraphAttribute),
                testing::Optional(AllOf(HasSubstr("L 1 2 3 4"), HasSubstr("L 5 6 7 8"))));
}

// A colleague draws one that he sees when the image comes anew, and deletes it before the archive has got anything
// here.
TEST_F(AttributeWriterTest, WhatAColleagueDeletesWhileAMarkWaitsDoesNotComeBackWithTheNextOne) {
    const std::string ownAndHis = "N\r\nL 1 2 3 4\r\nL 5 6 7 8", his = "N\r\nL 5 6 7 8";
    DMDicomTreeElement before(level::Image), after(level::Image);
    AttributeChange draws(before, DMDicomAttribute(tag::GraphAttribute, "N\r\nL 1 2 3 4"), "", "Practice", {});
    after.SetAttributeValue(tag::GraphAttribute, his);
    for (int listing = 0; listing < 2; ++listing)
        draws.ShowIn(after);
    EXPECT_EQ(after.GetAttributeValue(tag::GraphAttribute), ownAndHis);
    EXPECT_EQ(draws.GetMerge()(""), "N\r\nL 1 2 3 4");

    AttributeChange deletesOwn(after, DMDicomAttribute(tag::GraphAttribute, his), ownAndHis, "Practice", {});
    deletesOwn.Replace(draws);
    EXPECT_EQ(deletesOwn.GetMerge()(""), std::nullopt);
    AttributeChange deletesBoth(after, DMDicomAttribute(tag::GraphAttribute, ""), his, "Practice", {});
    deletesBoth.Replace(deletesOwn);
    EXPECT_EQ(deletesBoth.GetMerge()(his), "");
    deletesBoth.RemoveNote();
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

TEST_F(AttributeWriterTest, WhatADiskWithoutRoomCannotKeepIsPromisedToNobody) {
    archive.Stop();
    {
        const test::FullDisk disk;
        AttributeWriter session(log);
        session.Store(Study(), tag::Diagnosed, "Y", profile);
        ASSERT_TRUE(WaitForNews(OperationNews::Error));
        EXPECT_THAT(log.errorText,
                    AllOf(HasSubstr("as soon as the archive can be reached"), HasSubstr("disk is full")));
        EXPECT_THAT(session.Finish(0s), ElementsAre(AllOf(HasSubstr("Diagnosed"), HasSubstr("disk is full"))));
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
        EXPECT_THAT(lastSession.Finish(0s), SizeIs(1));
    }
    writer.GoOnWithLastSession(locations);
    EXPECT_THAT(log.errorText, AllOf(HasSubstr("Sample, Sophie"), HasSubstr("Diagnosed"), HasSubstr("removed")));
    EXPECT_TRUE(writer.IsIdle());
    EXPECT_THAT(AttributeChange::FindLeftNotes(), IsEmpty());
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
