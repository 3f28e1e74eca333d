#include "WorklistViewer/QualityControl/Actions/DMQCActionImport.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "Platform/Texts/StringTable.h"
#include "Support/Failures.h"
#include "Support/ForeignArchive.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "WorklistViewer/QualityControl/Actions/WaitForArchive.h"
#include "WorklistViewer/QualityControl/Dialogs/DMModifyProgressDialog.h"
#include "WorklistViewer/QualityControl/QualityControlTest.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

namespace {

// The images come from the archive of the other tests, as from a disc, and go to a second one.
class DMQCActionImportTest : public QualityControlTest {
protected:
    DMQCActionImportTest()
        : master("Master", "127.0.0.1", "ARCHIVE", receiver.Port(), ArchiveLocationType::Archive, "", true, 0) {
        LoadImages();
    }

    void LoadImages() {
        const DMPACSProfile profile("", &location, nullptr, nullptr, DMSelectionFilter(SelectionType::Element), false,
                                    true, false);
        const auto elements = workList.GetImages();
        WaitForArchive([&](DMLumedraWorkflow& workflow) { workflow.LoadImages(elements, profile); });
    }

    // Empty when it went well, else why it is refused
    std::string Import(const Images& images, const Changes& changes) {
        DMQCActionImport action("", master, images);
        action.SetModifiedAttributes(Edit(action, changes));
        if (!action.IsValid())
            return action.GetHint();
        EXPECT_EQ(CarryOut(action), 0);
        return {};
    }

    std::vector<std::string> GetImported() const {
        return ::AskArchive(receiver, "IMAGE", {tag::PatientID, tag::PatientName});
    }

    test::PracticeArchive receiver;
    DMArchiveLocation master;
    const Changes toPatient{{tag::PatientID, "NEW"}, {tag::PatientName, "Hansen^Änne"}};
};

} // namespace

TEST_F(DMQCActionImportTest, ADiscsStudyComesUnderANewPatientID) {
    const auto images = GetImages("A1");
    DMQCActionImport action("", master, images);
    EXPECT_TRUE(action.IsAllowed(false));
    EXPECT_THAT(action.GetEditableAttributes(), SizeIs(5));
    action.SetModifiedAttributes(Edit(action, toPatient));
    EXPECT_TRUE(action.IsValid()) << action.GetHint();
    EXPECT_EQ(action.GetHint(), platform::LoadString(20057));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(GetImported(), SizeIs(images.size()));
    EXPECT_THAT(GetImported(), testing::Each("NEW Hansen^Änne"));
    std::string shown;
    images.front()->GetDataset()->GetValueString(tag::PatientID, shown);
    EXPECT_EQ(shown, "A1"); // and nothing of this is left for the next import
}

TEST_F(DMQCActionImportTest, ImagesComeAsTheyAreUnlessTheArchiveHasThem) {
    const auto images = GetImages("A1");
    DMQCActionImport first("", master, {images[1]});
    first.SetModifiedAttributes(Edit(first, {}));
    EXPECT_TRUE(first.IsValid());
    EXPECT_EQ(CarryOut(first), 0);

    DMQCActionImport all("", master, images);
    all.SetModifiedAttributes(Edit(all, {}));
    EXPECT_EQ(all.GetHint(), platform::LoadString(20056)); // the study is there by now
    EXPECT_EQ(CarryOut(all), 0);
    EXPECT_EQ(all.GetFailedTransactionCount(), 1);
    EXPECT_EQ(all.DescribePresentImages().inOtherStudies, 0);
    EXPECT_THAT(GetImported(), SizeIs(images.size()));

    DMQCActionImport another("", master, images);
    another.SetModifiedAttributes(Edit(another, toPatient));
    EXPECT_FALSE(another.IsValid()); // the study would belong to two patients
}

// Else it would be missing in the list of unread studies.
TEST_F(DMQCActionImportTest, AStudyThatWasReadElsewhereIsStillToBeReadHere) {
    const auto image = samples::CtThorax({.patient = {.id = "C1", .name = "Foreign^Fay"}, .matrix = 16}).front();
    Store({image}, {{tag::Diagnosed, "Y"}});
    QueryWorkList();
    LoadImages();
    const auto images = GetImages("C1");
    ASSERT_EQ(images.front()->GetDataset()->FindValue(tag::Diagnosed), "Y");
    DMQCActionImport action("", master, images);
    action.SetModifiedAttributes(Edit(action, {}));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_EQ(AskForMark(location, "C1"), "Y");
    EXPECT_EQ(AskForMark(master, "C1"), "");
}

TEST_F(DMQCActionImportTest, TellsWhoseImagesAreThatHaveGotAnotherStudySinceTheDiscWasWritten) {
    const auto images = GetImages("A1");
    DMQCActionImport first("", master, images), again("", master, images);
    first.SetModifiedAttributes(Edit(first, {}));
    EXPECT_EQ(CarryOut(first), 0);
    DMQCActionMove move("", master, *images.front(), level::Study, false);
    move.SetModifiedAttributes(Edit(move, toPatient));
    EXPECT_EQ(CarryOut(move), 0);

    again.SetModifiedAttributes(Edit(again, {{tag::AccessionNumber, "OTHER"}}));
    EXPECT_EQ(CarryOut(again), 0);
    EXPECT_EQ(again.GetFailedTransactionCount(), images.size());
    EXPECT_THAT(again.DescribePresentImages().owners, testing::AllOf(HasSubstr("Hansen, Änne"), HasSubstr("ID NEW")));
    EXPECT_EQ(again.DescribePresentImages().inOtherStudies, images.size());
}

TEST_F(DMQCActionImportTest, WhoDecidesAgainstAStudyMayStillChooseAnotherPatient) {
    const auto images = GetImages("B1");
    DMQCActionImport first("", master, images), second("", master, GetImages("A1"));
    first.SetModifiedAttributes(Edit(first, {}));
    EXPECT_EQ(CarryOut(first), 0);
    Changes toBo;
    for (const auto* const definition : second.GetEditableAttributes())
        toBo.emplace_back(definition->tag, GetStoredValue(*images.front(), definition->tag));
    second.SetModifiedAttributes(Edit(second, toBo));
    ASSERT_TRUE(second.IsModified(tag::StudyInstanceUID)) << second.GetHint();
    auto values = Edit(second, toPatient);
    second.CheckTarget(values);
    EXPECT_TRUE(second.HasValidTarget()) << second.GetHint();
}

TEST_F(DMQCActionImportTest, NoneOfSeveralStudiesBringsTheAccessionNumberOfSomebodyElse) {
    auto images = GetImages("A1");
    const auto others = GetImages("A1", 1);
    const std::string number = GetStoredValue(*others.front(), tag::AccessionNumber);
    images.insert(images.end(), others.begin(), others.end());
    EXPECT_EQ(Import(GetImages("B1"), {{tag::AccessionNumber, number}}), "");
    EXPECT_THAT(Import(images, {}), testing::AllOf(HasSubstr(number), HasSubstr("B1"), HasSubstr("alone")));
    EXPECT_EQ(Import(others, {{tag::AccessionNumber, "NEW"}}), "");
    EXPECT_EQ(Import(GetImages("A1"), {}), "");
}

TEST_F(DMQCActionImportTest, APatientIsNotTakenForOneWhoseIdBeginsWithHis) {
    receiver.Order("beginnings-of-ids");
    EXPECT_EQ(Import(GetImages("B1"), {{tag::PatientID, "A12"}}), "");
    EXPECT_EQ(Import(GetImages("A1"), {}), "");
}

TEST_F(DMQCActionImportTest, TheRestOfAStudyComesUnderTheAccessionNumberOfWhatWasStoredBefore) {
    const auto images = GetImages("A1");
    DMQCActionImport first("", master, {images.front()}), rest("", master, images);
    first.SetModifiedAttributes(Edit(first, {{tag::AccessionNumber, "GIVEN"}}));
    EXPECT_EQ(CarryOut(first), 0);
    rest.SetModifiedAttributes(Edit(rest, {}));
    EXPECT_FALSE(rest.IsValid());
    EXPECT_THAT(rest.GetHint(), HasSubstr("GIVEN"));
    rest.SetModifiedAttributes(Edit(rest, {{tag::AccessionNumber, "GIVEN"}}));
    EXPECT_TRUE(rest.IsValid()) << rest.GetHint();
    EXPECT_EQ(CarryOut(rest), 0);
    EXPECT_THAT(::AskArchive(receiver, "IMAGE", {tag::AccessionNumber}),
                testing::AllOf(SizeIs(images.size()), testing::Each("GIVEN")));
}

TEST_F(DMQCActionImportTest, TheRestOfOneOfSeveralStudiesBringsItNoSecondAccessionNumber) {
    const auto images = GetImages("A1"), others = GetImages("A1", 1);
    auto both = images;
    both.insert(both.end(), others.begin(), others.end());
    EXPECT_EQ(Import({images.front()}, {{tag::AccessionNumber, "GIVEN"}}), "");
    EXPECT_THAT(Import(both, {}), testing::AllOf(HasSubstr("GIVEN"), HasSubstr("alone")));
    EXPECT_EQ(Import(images, {{tag::AccessionNumber, "GIVEN"}}), "");
    EXPECT_EQ(Import(both, {}), "") << "nothing of the first one is left to come";
    EXPECT_THAT(GetImported(), SizeIs(both.size()));
}

// Which an archive may never take for a study that it has without one.
TEST_F(DMQCActionImportTest, ANumberThatOnlyTheRestOfAStudyWouldBringIsNotLostUnnoticed) {
    const auto images = GetImages("A1");
    DMQCActionImport first("", master, {images.front()}), rest("", master, images);
    first.SetModifiedAttributes(Edit(first, {{tag::AccessionNumber, ""}}));
    EXPECT_EQ(CarryOut(first), 0);
    rest.SetModifiedAttributes(Edit(rest, {{tag::AccessionNumber, "TYPED"}}));
    EXPECT_FALSE(rest.IsValid());
    EXPECT_THAT(rest.GetHint(), HasSubstr("without an accession number"));
    rest.SetModifiedAttributes(Edit(rest, {{tag::AccessionNumber, ""}}));
    EXPECT_TRUE(rest.IsValid()) << rest.GetHint();
}

TEST_F(DMQCActionImportTest, AStudyStaysItsOwnBesideOneOfAnotherDayWithTheSameAccessionNumber) {
    const std::string number = GetStoredValue(*GetImages("A1").front(), tag::AccessionNumber);
    EXPECT_EQ(Import(GetImages("A1"), {}), "");
    EXPECT_EQ(Import(GetImages("A1", 1), {{tag::AccessionNumber, number}}), "");
    EXPECT_THAT(::AskArchive(receiver, "STUDY", {tag::AccessionNumber}), ElementsAre(number, number));
}

// As after a first try that was cut off
TEST_F(DMQCActionImportTest, SeveralStudiesStayApartWhenOneIsThereWithoutAnAccessionNumber) {
    for (const int number : {1, 2})
        Store(samples::CrThorax({.patient = {.id = "C1", .name = "Latz^Lola"}, .number = number, .matrix = 16}),
              {{tag::AccessionNumber, ""}});
    QueryWorkList();
    LoadImages();
    auto both = GetImages("C1");
    EXPECT_EQ(Import({both.front()}, toPatient), "");
    const auto others = GetImages("C1", 1);
    both.insert(both.end(), others.begin(), others.end());
    EXPECT_EQ(Import(both, toPatient), "");
    EXPECT_THAT(::AskArchive(receiver, "STUDY", {tag::PatientID}), SizeIs(2));
}

TEST_F(DMQCActionImportTest, AfterAFailureTheRestIsNotStored) {
    const std::map<std::string, int> failedTransactions{
        {"find status 0xA700 after 2", 3}, // an answer without images is asked for twice
        {"store status 0xA700", 4},        // one is there from before
    };
    for (const auto& [fault, count] : failedTransactions) {
        DMQCActionImport action("", master, GetImages("A1"));
        action.SetModifiedAttributes(Edit(action, toPatient));
        ASSERT_TRUE(action.IsValid()) << action.GetHint();
        receiver.Order("fault " + fault);
        EXPECT_THAT(test::FailureOf([&] { CarryOut(action); }), HasSubstr("The QC action will be canceled."));
        EXPECT_EQ(action.GetFailedTransactionCount(), count);
        receiver.Order("clear");
        EXPECT_THAT(GetImported(), SizeIs(1));
    }
}

TEST_F(DMQCActionImportTest, WhatBreaksOffHasMovedNothing) {
    DMQCActionImport action("", master, GetImages("A1"));
    action.SetModifiedAttributes(Edit(action, toPatient));
    receiver.Order("fault store status 0xA700 after 1");
    DMModifyProgressDialog progress(action);
    const test::ScriptedDialogs user(
        {[](platform::Dialog& dialog) { EXPECT_TRUE(test::ProcessEventsUntil([&] { return !dialog.isVisible(); })); }});
    progress.DoModal();
    const test::ScriptedMessageBoxes report{platform::IDOK};
    progress.TellOutcome();
    EXPECT_THAT(report.Texts(), ElementsAre(AllOf(HasSubstr("confirmed 1 of"), Not(HasSubstr("moved")))));
}

TEST_F(DMQCActionImportTest, ImagesOfSeveralPatientsWouldBecomeOnes) {
    auto images = GetImages("A1");
    images.push_back(GetImages("B1").front());
    EXPECT_FALSE(DMQCActionImport("", master, images).IsAllowed(true));
}

TEST_F(DMQCActionImportTest, AnArchiveThatDoesNotTellTheLettersOfItsNamesKnowsThePatientAllTheSame) {
    const samples::Patient anna{.id = "G1", .name = "Διονυσιος^Αννα", .characterSet = "ISO_IR 126"};
    for (const int number : {1, 2})
        Store(samples::CrThorax({.patient = anna, .number = number, .matrix = 16}));
    QueryWorkList();
    LoadImages();
    receiver.Order("no-character-set");
    for (const int study : {0, 1}) {
        DMQCActionImport action("", master, GetImages("G1", study));
        action.SetModifiedAttributes(Edit(action, {}));
        EXPECT_TRUE(action.IsValid()) << action.GetHint();
        EXPECT_EQ(CarryOut(action), 0);
    }
}

TEST_F(DMQCActionImportTest, ArchivesOfOtherMakersTakeImagesAndTellWhichTheyHave) {
    using Maker = test::ForeignArchive::Maker;
    const Changes toAnna{{tag::PatientID, "NEW"}, {tag::PatientName, "Иванова^Анна"}}; // of which Orthanc keeps "^"
    for (const auto maker : {Maker::Orthanc, Maker::Dcmqrscp}) {
        const test::ForeignArchive peer(maker, {{"WS", test::FreePort()}});
        const DMArchiveLocation foreign("Peer", "127.0.0.1", peer.AeTitle(), peer.Port(), ArchiveLocationType::Archive,
                                        "", true, 0);
        for (const int failed : {0, 4}) {
            DMQCActionImport action("", foreign, GetImages("A1"));
            action.SetModifiedAttributes(Edit(action, toAnna));
            EXPECT_TRUE(action.IsValid()) << action.GetHint();
            EXPECT_EQ(CarryOut(action), 0);
            EXPECT_EQ(action.GetFailedTransactionCount(), failed) << static_cast<int>(maker);
        }
        DMDicomTasking::DestroyInstance(); // it waits for the end of connections
    }
}
