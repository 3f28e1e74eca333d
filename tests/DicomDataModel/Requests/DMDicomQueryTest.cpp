#include "DicomDataModel/Requests/DMDicomQuery.h"

#include "DicomDataModel/CommandTest.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "Support/Failures.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <future>
#include <gmock/gmock.h>

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;
using testing::UnorderedElementsAreArray;

std::vector<std::string> Values(const DMDicomCommand::Datasets& datasets, std::uint32_t tag) {
    std::vector<std::string> values;
    for (const auto& dataset : datasets)
        dataset->FindString(tag, values.emplace_back());
    return values;
}

class DMDicomQueryTest : public CommandTest {
protected:
    // Asks about the study of a patient, also whether it is diagnosed.
    static DMDicomCommand::Datasets FindStudy(const test::PracticeArchive& asked, const std::string& patientId,
                                              const std::string& diagnosed = {}) {
        DMDicomCommandFacade facade;
        facade.Connect(asked.Address(), DicomConnectionType::Archive, Kind::Query, asked.AeTitle(), 0);
        const auto request = MakeIdentifiers("STUDY");
        request->SetValue(tag::PatientID, patientId);
        request->SetValue(tag::Diagnosed, diagnosed);
        return facade.Query(*request);
    }
};

} // namespace

TEST_F(DMDicomQueryTest, QueriesInARowUseOneAssociation) {
    EXPECT_THAT(Values(Find(), tag::SOPInstanceUID), UnorderedElementsAreArray(images));
    EXPECT_EQ(Find("STUDY").size(), 1u);
    const auto associations = archive.Seen("association");
    ASSERT_EQ(associations.size(), 1u);
    EXPECT_EQ(associations[0]["pdu"], "65520");
    const auto context = archive.Seen("context").at(0);
    EXPECT_EQ(context["id"], "1");
    EXPECT_EQ(context["proposed"], UID_LittleEndianImplicitTransferSyntax);
}

TEST_F(DMDicomQueryTest, ALostArchiveIsAskedAgainFromTheBeginning) {
    archive.Order("fault find abort 2 times 1");
    EXPECT_THAT(Values(Find(), tag::SOPInstanceUID), UnorderedElementsAreArray(images));
}

TEST_F(DMDicomQueryTest, AnArchiveThatAlwaysBreaksOffIsLeftAlone) {
    archive.Order("fault find abort 1");
    EXPECT_EQ(test::ErrorOf([&] { Find(); }), DMDicomErrorCode::COMMAND_FAILED);
    EXPECT_EQ(archive.Seen("association").size(), 5u);
}

TEST_F(DMDicomQueryTest, AStudyThatArrivesDuringASearchIsFoundWithAllThatTheArchiveKnows) {
    const auto newcomer = samples::CrThorax({.patient = {.id = "NEW"}, .matrix = 16}).front()();
    newcomer->putAndInsertString(DcmTag(0x2E15, 0x0010, EVR_LO), "VELTO01");
    newcomer->putAndInsertString(DcmTag(0x2E15, 0x1061, EVR_ST), "Y");
    DMDataset image(std::make_unique<DcmDataset>(*newcomer));
    archive.Order("fault find delay 500 times 1");
    auto search = std::async(std::launch::async, [&] { return FindStudy(archive, "NEW"); });
    archive.WaitForSeen("answer"); // none was found; it is on its way
    Store(image);
    const auto found = search.get();
    ASSERT_EQ(found.size(), 1U);
    EXPECT_EQ(found[0]->FindValue(tag::Diagnosed), "Y");
    EXPECT_EQ(FindStudy(archive, "NEW").at(0)->FindValue(tag::Diagnosed), "Y");
}

TEST_F(DMDicomQueryTest, WhatTheUserAsksForIsNeverLeftOut) {
    EXPECT_EQ(FindStudy(archive, "", "N").size(), 0U);
    const auto known = FindStudy(archive, "");
    ASSERT_EQ(known.size(), 1U);
    EXPECT_EQ(known[0]->FindValue(tag::Diagnosed), "");
}

TEST_F(DMDicomQueryTest, TellsWhyTheArchiveDidNotSearch) {
    const std::string rights = "Archive aborted connection.\nRefresh or check your rights to query the archive!";
    const std::pair<const char*, testing::Matcher<std::string>> cases[] = {
        {"status 0xA700", StartsWith("The archive has no time or no room")},
        {"status 0x0124", AllOf(StartsWith(rights), HasSubstr("does not allow"))},
        {"limit 1", StartsWith("The archive has told only a part")},
        {"abort 0", AllOf(StartsWith(rights), EndsWith("was lost."))},
    };
    for (const auto& [fault, reason] : cases) {
        archive.Order(std::string("fault find ") + fault);
        try {
            Find();
            ADD_FAILURE() << fault;
        } catch (const DMException& failure) {
            EXPECT_THAT(failure.GetDescription(), reason);
        }
        archive.Order("clear");
    }
}

TEST_F(DMDicomQueryTest, AsksWorklistProviders) {
    const auto folder = test::SandboxFolder() / "worklist";
    std::filesystem::create_directory(folder);
    DMDataset entry, step;
    entry.SetValue(tag::PatientID, "P7");
    step.SetValue(tag::Modality, "CT");
    entry.AddSequenceItem(tag::ScheduledProcedureStepSequence, step);
    entry.SaveToFile(folder / "entry.wl");
    test::PracticeArchive provider({.worklist = folder});

    DMDicomCommandFacade facade;
    facade.Connect(provider.Address(), DicomConnectionType::Worklist, Kind::Query, provider.AeTitle(), 0);
    DMDataset request;
    request.SetValue(tag::PatientID, "");
    EXPECT_THAT(Values(facade.Query(request), tag::PatientID), testing::ElementsAre("P7"));
}
