#include "Reporting/DMDicomStructuredReport.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "Reporting/DMSRDataset.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"
#include "Support/Failures.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmsr/dsrdoctr.h>

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

std::unique_ptr<DMSRDataset> MakeReport(const std::string& text) {
    const auto image = CreateTreeElement(std::make_unique<DMDataset>(samples::CrThorax({.matrix = 16}).front()()));
    auto report = std::make_unique<DMSRDataset>(*image);
    report->SetDocumentContent({text});
    report->Create("Report");
    return report;
}

} // namespace

TEST(DMDicomStructuredReport, IsAPageInWhichAllValuesAreText) {
    const std::string hostile = "<img src=\"file:///etc/passwd\">&Ω";
    const auto report = MakeReport(hostile);
    for (const auto tag : {tag::PatientName, tag::PatientID, tag::AccessionNumber, tag::StudyDescription,
                           tag::Manufacturer, tag::CompletionFlag, tag::CompletionFlagDescription, tag::PatientSex,
                           tag::PatientBirthDate, tag::StudyDate, tag::ContentTime, tag::ReferringPhysicianName})
        report->SetValue(tag, hostile);
    DMDataset observer;
    for (const auto tag :
         {tag::VerificationDateTime, tag::ObservationDateTime, tag::VerifyingObserverName, tag::VerifyingOrganization})
        observer.SetValue(tag, hostile);
    report->AddSequenceItem(tag::VerifyingObserverSequence, observer);

    const std::string page = DMDicomStructuredReport(*report).RenderHtml();
    EXPECT_THAT(page, Not(HasSubstr("<img")));
    EXPECT_THAT(page, HasSubstr("<td>&lt;img src=&quot;file:///etc/passwd&quot;&gt;&amp;Ω</td>"));
}

// The toolkit escapes neither what a report refers to nor the headings in its annex.
TEST(DMDicomStructuredReport, ItsReferencesAndHeadingsAreTextToo) {
    const auto report = MakeReport("");
    DSRDocumentTree tree(DSRTypes::DT_ComprehensiveSR);
    const auto add = [&tree](auto relationship, auto type, auto place, const char* heading) {
        tree.addContentItem(relationship, type, place);
        tree.getCurrentContentItem().setConceptName({"121071", "DCM", heading});
    };
    add(DSRTypes::RT_isRoot, DSRTypes::VT_Container, DSRTypes::AM_afterCurrent, "Report");
    add(DSRTypes::RT_contains, DSRTypes::VT_Image, DSRTypes::AM_belowCurrent, "Image");
    tree.getCurrentContentItem().setImageReference({UID_CTImageStorage, "1.2.3"});
    add(DSRTypes::RT_contains, DSRTypes::VT_Text, DSRTypes::AM_afterCurrent, "Finding");
    tree.getCurrentContentItem().setStringValue("Nodule");
    add(DSRTypes::RT_inferredFrom, DSRTypes::VT_SCoord, DSRTypes::AM_belowCurrent, "Size <b 5 & more");
    DSRSpatialCoordinatesValue point(DSRTypes::GT_Point);
    point.getGraphicDataList().addItem(1, 2);
    tree.getCurrentContentItem().setSpatialCoordinates(point);
    tree.write(*report->GetDcmDataset());
    report->SetValue(tag::SOPClassUID, UID_ComprehensiveSRStorage);
    DcmItem* reference = nullptr;
    report->GetDcmDataset()->findAndGetSequenceItem(DCM_ContentSequence, reference);
    reference->findAndGetSequenceItem(DCM_ReferencedSOPSequence, reference);
    reference->putAndInsertString(DCM_ReferencedSOPClassUID, "\"><img src=\"/dev/zero\">");

    const std::string page = DMDicomStructuredReport(*report).RenderHtml();
    EXPECT_THAT(page, Not(HasSubstr("<img")));
    EXPECT_THAT(page, HasSubstr("Size &lt;b 5 &amp; more"));
}

TEST(DMDicomStructuredReport, TellsWhoseItIs) {
    const auto report = MakeReport("No findings.");
    report->RemoveTag(tag::CompletionFlag);
    const std::string page = DMDicomStructuredReport(*report).RenderHtml();
    for (const char* part :
         {"<td>Sophie Sample (female, *1961-04-17, #SAMPLE-00)</td>", "<td>2024-03-11, 10:15:00</td>",
          "<td>PARTIAL</td>", "<td>Robin Referrer</td>", "No findings."})
        EXPECT_THAT(page, HasSubstr(part));
}

TEST(DMDicomStructuredReport, HasNamesInTheirOwnWriting) {
    const auto report = MakeReport("No findings.");
    report->SetValue(tag::PatientName, "Suzuki^Hanako=鈴木^花子");
    EXPECT_THAT(DMDicomStructuredReport(*report).RenderHtml(), HasSubstr("Suzuki, Hanako 鈴木 花子"));
    report->SetValue(tag::PatientName, "=鈴木^花子");
    EXPECT_THAT(DMDicomStructuredReport(*report).RenderHtml(), HasSubstr("鈴木, 花子 (female"));
}

TEST(DMDicomStructuredReport, IsRefusedWhenItIsNone) {
    const auto refusal = [](const std::unique_ptr<DMSRDataset>& report) {
        return test::FailureOf([&] { DMDicomStructuredReport(*report).RenderHtml(); });
    };
    const auto report = MakeReport("");
    EXPECT_EQ(refusal(report), "");
    report->SetValue(tag::Modality, "KO");
    EXPECT_EQ(refusal(report), "Modality does not match 'SR' for structured reporting");
    report->SetValue(tag::SOPClassUID, UID_CTImageStorage);
    EXPECT_EQ(refusal(report), "SOP Class UID does not match one of the known SR document classes");
}
