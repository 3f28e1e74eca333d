#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "Reporting/DMKODataset.h"
#include "Reporting/FindingsReports.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"
#include "Support/Failures.h"
#include "Support/ForeignArchive.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::Not;

std::string Examine(const std::string& tool, const DMDataset& document) {
    const std::string path = test::SandboxFolder() / "document.dcm";
    document.SaveToFile(path);
    test::ServerProcess program({tool, path});
    program.WaitForEnd();
    return program.Output();
}

std::unique_ptr<DMImage> MakeImage(const std::vector<std::pair<std::uint32_t, std::string>>& changes = {}) {
    auto dataset = std::make_unique<DMDataset>(samples::CtThorax({.matrix = 64, .images = 1}).back()());
    for (const auto& [tag, value] : changes)
        dataset->SetValue(tag, value);
    return CreateTreeElement(std::move(dataset));
}

std::string GetValue(const DMDataset& dataset, std::uint32_t tag) {
    std::string value;
    dataset.GetValueString(tag, value);
    return value;
}

} // namespace

TEST(ImageDocuments, OtherProgramsReadAComment) {
    const auto image = MakeImage();
    DMKODataset comment(*image);
    comment.SetDocumentContent("Δες <εδώ>\nagain", "Doe^Jane", 12);
    comment.Create();
    EXPECT_THAT(Examine("dciodvfy", comment), Not(HasSubstr("Error")));
    const std::string dump = Examine("dsrdump", comment);
    for (const char* part : {"Sample^Sophie (F, 1961-04-17, #SAMPLE-00)", "(,,\"For Printing\")", "\"Doe^Jane\"",
                             "Δες <εδώ>\\nagain", "(CT image,)"})
        EXPECT_THAT(dump, HasSubstr(part));
    EXPECT_THAT(dump, Not(HasSubstr("\nE: ")));
}

TEST(ImageDocuments, OtherProgramsReadOnWhichFrameACommentIs) {
    const auto clip =
        CreateTreeElement(std::make_unique<DMDataset>(samples::Ultrasound({.matrix = 64, .images = 3}).front()()));
    DMKODataset comment(*clip, 2);
    comment.SetDocumentContent("Look here", "", 0);
    comment.Create();
    EXPECT_THAT(Examine("dciodvfy", comment), Not(HasSubstr("Error")));
    EXPECT_THAT(Examine("dsrdump", comment), HasSubstr("(USm image,,2)"));
}

TEST(ImageDocuments, OtherArchivesKeepAComment) {
    const auto image = MakeImage();
    DMKODataset comment(*image);
    comment.SetDocumentContent("Look here", "Doe^Jane", 0);
    comment.Create();
    for (const auto maker : {test::ForeignArchive::Maker::Dcmqrscp, test::ForeignArchive::Maker::Orthanc}) {
        const int port = test::FreePort();
        const test::ForeignArchive archive(maker, {{"TOOL", port}});
        const DMArchiveLocation location("Other", "127.0.0.1", test::ForeignArchive::AeTitle(), archive.Port(),
                                         ArchiveLocationType::Archive, "", false, 0);
        DMLumedraWorkflow::StoreDataset(comment, location, GetValue(comment, tag::SOPClassUID), true);

        const auto folder = test::SandboxFolder() / std::to_string(port);
        std::filesystem::create_directory(folder);
        test::ServerProcess move({"movescu", "-S", "-aet", "TOOL", "-aem", "TOOL", "+P", std::to_string(port), "-aec",
                                  test::ForeignArchive::AeTitle(), "-k", "QueryRetrieveLevel=STUDY", "-k",
                                  "StudyInstanceUID=" + GetValue(comment, tag::StudyInstanceUID), "127.0.0.1",
                                  std::to_string(archive.Port())},
                                 folder);
        ASSERT_EQ(move.WaitForEnd(), 0) << move.Output();
        const std::filesystem::directory_iterator received(folder);
        ASSERT_NE(received, std::filesystem::directory_iterator());
        EXPECT_THAT(Examine("dsrdump", DMDataset(received->path())), HasSubstr("\"Look here\""));
    }
    DMDicomTasking::DestroyInstance();
}

TEST(ImageDocuments, ACommentIsForSomethingThatIsOffered) {
    const auto image = MakeImage();
    DMKODataset comment(*image);
    comment.SetDocumentContent("", "", 3);
    EXPECT_EQ(test::FailureOf([&] { comment.SetDocumentContent("", "", 14); }),
              "There is no matching document title.\n");
    comment.Create();
    std::string title;
    comment.GetSequenceItemString(tag::ConceptNameCodeSequence, tag::CodeMeaning, title);
    EXPECT_EQ(title, "For Surgery");

    DMKODataset unchosen(*image);
    unchosen.SetDocumentContent("", "", -1); // as a list without a choice answers
    unchosen.Create();
    unchosen.GetSequenceItemString(tag::ConceptNameCodeSequence, tag::CodeMeaning, title);
    EXPECT_EQ(title, "Of Interest");
}

TEST(ImageDocuments, BelongToTheStudyOfTheImage) {
    const auto image = MakeImage({{tag::PatientBirthDate, "1945.01.02"},
                                  {tag::PatientSex, "m"},
                                  {tag::StudyTime, "140523.25"},
                                  {tag::AccessionNumber, ""},
                                  {tag::SeriesNumber, ""}});
    DMSRDataset report(*image);
    report.Create("Report");
    DMKODataset comment(*image);
    comment.Create();
    for (const auto tag : {tag::StudyInstanceUID, tag::PatientName, tag::StudyDate, tag::StudyTime})
        EXPECT_EQ(GetValue(report, tag), GetValue(*image->GetDataset(), tag));
    EXPECT_EQ(GetValue(report, tag::PatientBirthDate), "19450102");
    EXPECT_EQ(GetValue(report, tag::PatientSex), "M");
    EXPECT_EQ(GetValue(report, tag::SeriesDescription), "Report");
    EXPECT_EQ(GetValue(comment, tag::SeriesDescription), GetValue(*image->GetDataset(), tag::SeriesDescription));
    for (const auto tag : {tag::SeriesInstanceUID, tag::SOPInstanceUID})
        EXPECT_NE(GetValue(report, tag), GetValue(comment, tag));
    EXPECT_THAT(Examine("dciodvfy", report), Not(HasSubstr("Error")));
}

TEST(ImageDocuments, TheTextOfAReportIsReadByOtherProgramsAndWorkstations) {
    const auto image = MakeImage();
    DMSRDataset report(*image);
    report.SetDocumentContent({"RIGHT BREAST\nbiopsis"});
    report.Create("Report");
    EXPECT_THAT(Examine("dsrdump", report), HasSubstr("\"RIGHT BREAST\\nbiopsis\""));
    EXPECT_EQ(GetValue(report, tag::TextValue), "RIGHT BREAST\nbiopsis");
}

TEST(ImageDocuments, FindingsStandUnderTheirHeadings) {
    const auto image = MakeImage();
    DMOrthoSRDataset hips(*image);
    DMCupWearSRDataset cup(*image, true);
    DMMammoSRDataset breasts(*image);
    const std::tuple<DMSRDataset*, std::vector<std::string>, std::string> cases[] = {
        {&hips, {"1", "2", "3", "4"}, "Left Leg=1|Right Leg=2|Leg Length Difference=3|Comments=4|"},
        {&cup,
         {"1", "2", "3", "4", ""},
         "Center of the cup=1|Center of the femoral head=2|Wear of the cup length=3|Wear of the cup angle=4|"},
        {&breasts,
         {"1", "2", "3", "", "5"},
         "CLASSIFICATION RIGHT BREAST=1|CLASSIFICATION LEFT BREAST=2|COMMENTS=3|PROPOSED NEXT ROUND=5|"},
    };
    for (const auto& [report, texts, expected] : cases) {
        report->SetDocumentContent(texts);
        report->Create("Report");
        EXPECT_THAT(Examine("dciodvfy", *report), Not(HasSubstr("Error")));
        EXPECT_THAT(Examine("dsrdump", *report), Not(HasSubstr("\nE: ")));

        std::string found;
        DMDataset container, item;
        ASSERT_EQ(report->GetSequenceItem(tag::ContentSequence, 0, container), DMBasicErrorCode::SUCCESS);
        for (std::size_t i = 0; container.GetSequenceItem(tag::ContentSequence, i, item) == DMBasicErrorCode::SUCCESS;
             ++i) {
            std::string heading;
            item.GetSequenceItemString(tag::ConceptNameCodeSequence, tag::CodeMeaning, heading);
            found += heading + "=" + GetValue(item, tag::TextValue) + "|";
        }
        EXPECT_EQ(found, expected);
    }
}
