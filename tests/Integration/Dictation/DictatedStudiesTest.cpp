#include "Integration/Dictation/DMSelection.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Workstation.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dcdatset.h>

#include <gmock/gmock.h>

// Dictations of studies that come from an archive, which learns then that they are diagnosed.

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

const std::filesystem::path& StudyFolder() {
    const samples::Patient other{.id = "OTHER", .name = "Zuse^Zoe"};
    static const auto folder = samples::Save({samples::CrThorax({.matrix = 16}),
                                              samples::CrThorax({.number = 2, .date = "20220311", .matrix = 16}),
                                              samples::DxThorax({.patient = other, .matrix = 16})},
                                             test::SandboxFolder() / "dictated-studies");
    return folder;
}

class DictatedStudiesTest : public testing::Test {
protected:
    DictatedStudiesTest() {
        UseArchive(archive);
        EXPECT_TRUE(workstation.QueryProfile("Local All Archive"));
        EXPECT_TRUE(workstation.ExpandPatient("SAMPLE-00"));
    }

    void UseArchive(const test::PracticeArchive& used) {
        workstation.UseArchive(
            {"Practice", "127.0.0.1", used.AeTitle(), used.Port(), ArchiveLocationType::Archive, "", true, 0});
    }
    void Dictate() {
        ASSERT_TRUE(selection.Prepare(""));
        selection.Commit();
    }
    void Finish() {
        selection.SetDictatedStudiesDiagnosed();
        selection.Reset();
        ASSERT_TRUE(test::ProcessEventsUntil([&] { return document.GetOperations().GetAttributeWriter().IsIdle(); }));
    }
    DMDicomTreeElement& GetStudy(const std::string& accessionNumber) {
        return *document.GetWorkList().FindElements(level::Study, tag::AccessionNumber, accessionNumber, false).at(0);
    }
    std::string GetDiagnosed() { return GetStudy("002403111").GetAttributeValue(tag::Diagnosed).value_or(""); }

    test::PracticeArchive archive{{.objects = {StudyFolder()}}};
    Workstation workstation;
    DMLumedraDoc& document = workstation.GetDocument();
    DMSelection selection{document};
};

} // namespace

TEST_F(DictatedStudiesTest, TheArchiveAndTheWorkListLearnThatAStudyIsDiagnosed) {
    Dictate();
    EXPECT_EQ(selection.GetPatient().person.name, "Sample^Sophie");
    EXPECT_EQ(selection.GetFirstChosenStudy().studyDate, "20240311");
    EXPECT_EQ(selection.GetFirstChosenStudy().modality, "CR");
    Finish();
    EXPECT_EQ(GetDiagnosed(), "Y");
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    EXPECT_EQ(GetDiagnosed(), "Y");
    const test::ScriptedMessageBoxes again{platform::IDNO};
    EXPECT_TRUE(workstation.ExpandPatient("SAMPLE-00"));
    EXPECT_FALSE(selection.Prepare(""));
}

TEST_F(DictatedStudiesTest, TheArchiveOfTheStudyLearnsItAlsoWhenTheUserHasGoneOnToAnother) {
    Dictate();
    test::PracticeArchive other;
    UseArchive(other);
    document.GetWorkList().RemoveAllChildren();
    Finish();
    EXPECT_THAT(other.Seen("request"), IsEmpty());
    UseArchive(archive);
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    EXPECT_EQ(GetDiagnosed(), "Y");
}

TEST_F(DictatedStudiesTest, TheUserHearsOfAnArchiveThatRefusesIt) {
    Dictate();
    archive.Order("fault set status 0x0112 times 1");
    Finish();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return !workstation.errors.empty(); }));
    EXPECT_THAT(workstation.errors, ElementsAre(HasSubstr("Sample, Sophie, study of 2024")));
    EXPECT_EQ(GetDiagnosed(), "");
}

TEST_F(DictatedStudiesTest, NothingStartsWhileTheMonitorsShowOtherStudies) {
    ASSERT_TRUE(workstation.ViewImages("1 X 1"));
    document.SetImagesShown(true);
    EXPECT_TRUE(selection.Prepare(""));
    selection.Reset();
    const auto expectRefusal = [&](const char* selected) {
        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        EXPECT_FALSE(selection.Prepare(""));
        EXPECT_THAT(boxes.Texts(),
                    ElementsAre(AllOf(HasSubstr("images of\nSample, Sophie (SAMPLE-00), accession number 00240311"),
                                      HasSubstr(selected))));
    };
    document.GetQueries().ClearSelection();
    GetStudy("002203112").SetSelected(true, true, true);
    expectRefusal("is\nSample, Sophie (SAMPLE-00), accession number 00220311");
    ASSERT_TRUE(workstation.ExpandPatient("OTHER"));
    expectRefusal("is\nZuse, Zoe (OTHER), accession number ER240311");
    document.SetImagesShown(false); // they are closed
    EXPECT_TRUE(selection.Prepare(""));
    EXPECT_EQ(selection.GetPatient().person.id, "OTHER");
    selection.Reset();
}
