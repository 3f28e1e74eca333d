#include "Disctor/BuildSessionDicomDir.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Discs/DMDicomDirFile.h"
#include "DicomDataModel/Discs/DMDicomDirFind.h"
#include "DicomDataModel/Discs/DMDicomDirGet.h"
#include "Support/FullDisk.h"
#include "Support/Sandbox.h"
#include "Support/ServerProcess.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <fstream>
#include <gmock/gmock.h>

namespace {

namespace fs = std::filesystem;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

using Values = std::vector<std::pair<DcmTagKey, const char*>>; // null: the file lacks it

class BuildSessionDicomDirTest : public testing::Test {
protected:
    BuildSessionDicomDirTest() {
        fs::remove_all(disc);
        fs::create_directories(disc / "DICOM");
    }

    // A plain image with these values.
    void AddFile(const std::string& name, const Values& values) {
        DcmDataset dataset;
        Values all = {{DCM_SOPClassUID, UID_SecondaryCaptureImageStorage},
                      {DCM_PatientName, "Doe^John"},
                      {DCM_PatientID, "P1"},
                      {DCM_StudyInstanceUID, "1.2.1"},
                      {DCM_SeriesInstanceUID, "1.2.1.1"},
                      {DCM_Modality, "OT"}};
        all.insert(all.end(), values.begin(), values.end());
        const std::string uid = "1.2.3." + std::to_string(++files);
        dataset.putAndInsertString(DCM_SOPInstanceUID, uid.c_str());
        for (const auto& [tag, value] : all)
            if (value)
                dataset.putAndInsertString(tag, value);
            else
                dataset.findAndDeleteElement(tag);
        DcmItem* content = nullptr; // which a document names
        dataset.findOrCreateSequenceItem(DCM_ConceptNameCodeSequence, content);
        content->putAndInsertString(DCM_CodeValue, "113701");
        content->putAndInsertString(DCM_CodingSchemeDesignator, "DCM");
        content->putAndInsertString(DCM_CodeMeaning, "X-Ray Radiation Dose Report");
        samples::Save(dataset, disc / "DICOM" / name);
    }

    bool Build() const { return BuildSessionDicomDir(disc / "DICOM", disc).has_value(); }

    // What the records of this type say.
    std::vector<std::string> ReadRecords(const std::string& type, const DcmTagKey& tag) const {
        DcmFileFormat directory;
        directory.loadFile((disc / "DICOMDIR").c_str());
        DcmItem* record = nullptr;
        std::vector<std::string> values;
        for (long index = 0;
             directory.getDataset()->findAndGetSequenceItem(DCM_DirectoryRecordSequence, record, index).good();
             ++index) {
            OFString kind, value;
            record->findAndGetOFString(DCM_DirectoryRecordType, kind);
            record->findAndGetOFStringArray(tag, value);
            if (kind == type.c_str())
                values.push_back(value.c_str());
        }
        return values;
    }

    const fs::path disc = test::SandboxFolder() / "john-doe's disc";
    int files = 0;
};

std::string OutputOf(const std::vector<std::string>& command, const fs::path& folder) {
    test::ServerProcess tool(command, folder);
    const int status = tool.WaitForEnd();
    return tool.Output() + (status == 0 ? "" : "\nFailed");
}

TEST_F(BuildSessionDicomDirTest, AnyWorkstationReadsIt) {
    const samples::Patient other{.id = "SAMPLE-02", .name = "Müller^Jörg", .sex = "M"};
    const std::vector<samples::Images> examinations = {
        samples::CtThorax({.matrix = 32, .images = 3}), samples::MrBrain({.number = 2, .matrix = 32, .images = 2}),
        samples::Mammography({.patient = other, .matrix = 32}), samples::Ultrasound({.number = 3, .matrix = 32})};
    int number = 0;
    for (const samples::Images& examination : examinations)
        for (const auto& makeImage : examination)
            samples::Save(*makeImage(), disc / "DICOM" / ("IM" + std::to_string(++number)));
    ASSERT_TRUE(Build());

    EXPECT_THAT(OutputOf({"dciodvfy", "DICOMDIR"}, disc), Not(HasSubstr("Error")));
    EXPECT_EQ(OutputOf({"dcmmkdir", "--recurse", "--output-file", "check", "DICOM"}, disc), "");

    DMDicomDirFile medium(disc.string() + "\\", DicomService::DicomDir, "");
    medium.Connect();
    DMDataset request;
    request.SetValue(tag::QueryRetrieveLevel, "STUDY");
    request.SetValue(tag::PatientName, "");
    std::vector<std::string> names;
    for (const auto& study : DMDicomDirFind(medium, DicomCommandKind::Query).Query(request))
        study->FindString(tag::PatientName, names.emplace_back());
    EXPECT_THAT(names, ElementsAre("Sample^Sophie", "Sample^Sophie", "Sample^Sophie", "Müller^Jörg"));
    int images = 0;
    for (const auto& record : medium.GetDicomDir()->GetRecords())
        if (record.level == level::Image) {
            const auto image = DMDicomDirGet(medium, DicomCommandKind::GetImage).NAction(record.key, nullptr);
            ASSERT_TRUE(image);
            EXPECT_FALSE(image->GetPixelData().empty());
            ++images;
        }
    EXPECT_EQ(images, number);
}

TEST_F(BuildSessionDicomDirTest, RecordsAreSharedAndInOrder) {
    AddFile("A", {{DCM_InstanceNumber, "3"}, {DCM_SeriesNumber, "2"}});
    AddFile("B", {{DCM_InstanceNumber, "10"}, {DCM_PatientName, "DOE^JOHN^^"}});
    AddFile("C", {{DCM_InstanceNumber, "1"}});
    AddFile("D", {{DCM_SeriesInstanceUID, "1.2.1.2"}, {DCM_SeriesNumber, "1"}, {DCM_SeriesDescription, "arterial"}});
    AddFile("E", {{DCM_PatientID, "P2"}});
    AddFile("F", {{DCM_PatientID, ""}}); // goes by its study
    ASSERT_TRUE(Build());
    EXPECT_THAT(ReadRecords("PATIENT", DCM_PatientID), ElementsAre("P1", "P2"));
    EXPECT_THAT(ReadRecords("PATIENT", DCM_PatientName), ElementsAre("Doe^John", "Doe^John"));
    EXPECT_THAT(ReadRecords("SERIES", DCM_SeriesInstanceUID), ElementsAre("1.2.1.2", "1.2.1.1", "1.2.1.1"));
    EXPECT_EQ(ReadRecords("SERIES", DCM_SeriesDescription).front(), "arterial");
    EXPECT_THAT(ReadRecords("IMAGE", DCM_ReferencedFileID),
                ElementsAre("DICOM\\D", "DICOM\\F", "DICOM\\C", "DICOM\\A", "DICOM\\B", "DICOM\\E"));
}

TEST_F(BuildSessionDicomDirTest, APatientHasOneRecordInWhateverCharacterSetsHisNameIsWritten) {
    AddFile("A", {{DCM_SpecificCharacterSet, "ISO_IR 100"}, {DCM_PatientName, "M\xfcller^J\xfcrgen"}});
    AddFile("B", {{DCM_SpecificCharacterSet, "ISO_IR 192"},
                  {DCM_PatientName, "Müller^Jürgen"},
                  {DCM_StudyInstanceUID, "1.2.2"}});
    ASSERT_TRUE(Build());
    EXPECT_THAT(ReadRecords("PATIENT", DCM_PatientID), ElementsAre("P1"));
}

TEST_F(BuildSessionDicomDirTest, NobodysImagesLieBelowAnotherPatient) {
    AddFile("A", {{DCM_PatientBirthDate, "19610417"}});
    AddFile("B", {{DCM_PatientName, "Other^Olga"}, {DCM_PatientBirthDate, "19900101"}});
    AddFile("C", {{DCM_PatientName, "Married^John"}, {DCM_PatientBirthDate, "19610417"}});
    AddFile("D", {{DCM_PatientID, ""}, {DCM_StudyInstanceUID, "1.2.2"}});
    AddFile("E", {{DCM_PatientID, ""}, {DCM_StudyInstanceUID, "1.2.2"}});
    AddFile("F", {{DCM_PatientID, ""}, {DCM_StudyInstanceUID, "1.2.3"}}); // has the same name
    AddFile("G", {{DCM_PatientName, "Married^John"},
                  {DCM_PatientBirthDate, "19610417"},
                  {DCM_StudyInstanceUID, "1.2.4"}}); // would be shown with the former name
    ASSERT_TRUE(Build());
    EXPECT_THAT(ReadRecords("PATIENT", DCM_PatientName),
                ElementsAre("Doe^John", "Other^Olga", "Doe^John", "Doe^John", "Married^John"));
    EXPECT_THAT(ReadRecords("PATIENT", DCM_PatientBirthDate), ElementsAre("19610417", "19900101", "", "", "19610417"));
    EXPECT_THAT(ReadRecords("IMAGE", DCM_ReferencedFileID),
                ElementsAre("DICOM\\A", "DICOM\\C", "DICOM\\B", "DICOM\\D", "DICOM\\E", "DICOM\\F", "DICOM\\G"));
}

TEST_F(BuildSessionDicomDirTest, WhatFilesLackIsInvented) {
    AddFile("A", {{DCM_PatientID, nullptr}, {DCM_PatientName, ""}, {DCM_ContentDate, "20240102"}});
    AddFile("B", {{DCM_PatientID, nullptr}, {DCM_PatientName, ""}, {DCM_StudyInstanceUID, "1.2.2"}});
    AddFile("C", {{DCM_PatientID, "P1"}});
    AddFile("D", {{DCM_PatientID, "P1"}, {DCM_StudyID, "S"}});
    ASSERT_TRUE(Build());
    EXPECT_THAT(ReadRecords("PATIENT", DCM_PatientID),
                ElementsAre(StartsWith("DCMTKPAT0000"), StartsWith("DCMTKPAT0000"), "P1"));
    EXPECT_THAT(ReadRecords("STUDY", DCM_StudyID), Each(StartsWith("VELTO0000")));
    EXPECT_THAT(ReadRecords("STUDY", DCM_StudyDate), ElementsAre("20240102", "19000101", "19000101"))
        << "nothing passes for an examination of today";
    EXPECT_THAT(ReadRecords("SERIES", DCM_SeriesNumber), ElementsAre("0", "0", "0"));
    EXPECT_THAT(ReadRecords("IMAGE", DCM_InstanceNumber), ElementsAre("1", "1", "1", "2"));
}

TEST_F(BuildSessionDicomDirTest, ListsDocumentsWithoutImages) {
    Values values = {{DCM_InstanceNumber, "1"},
                     {DCM_ContentDate, "20240102"},
                     {DCM_ContentTime, "101500"},
                     {DCM_CompletionFlag, "COMPLETE"},
                     {DCM_VerificationFlag, "UNVERIFIED"},
                     {DCM_MIMETypeOfEncapsulatedDocument, "application/pdf"},
                     {DCM_SOPClassUID, UID_XRayRadiationDoseSRStorage}};
    AddFile("DOSE", values);
    values.back().second = UID_EncapsulatedPDFStorage;
    AddFile("LETTER", values);
    ASSERT_TRUE(Build());
    EXPECT_THAT(ReadRecords("SR DOCUMENT", DCM_ReferencedFileID), ElementsAre("DICOM\\DOSE"));
    EXPECT_THAT(ReadRecords("ENCAP DOC", DCM_ReferencedFileID), ElementsAre("DICOM\\LETTER"));
    EXPECT_THAT(OutputOf({"dciodvfy", "DICOMDIR"}, disc), Not(HasSubstr("Error")));
}

TEST_F(BuildSessionDicomDirTest, LeavesOutWhatItCannotHave) {
    std::ofstream(disc / "DICOM" / "TEXT") << "no image";
    EXPECT_FALSE(Build());
    EXPECT_FALSE(fs::exists(disc / "DICOMDIR"));
    AddFile("a-b", {});
    AddFile("NOSTUDY", {{DCM_StudyInstanceUID, ""}});
    AddFile("NONAME", {{DCM_PatientName, nullptr}});
    AddFile("REPORT", {{DCM_SOPClassUID, UID_BasicTextSRStorage}, {DCM_Modality, "SR"}});
    AddFile("UNKNOWN", {{DCM_SOPClassUID, "1.2.3.4"}});
    EXPECT_FALSE(Build());
    AddFile("im01.dcm", {});
    ASSERT_TRUE(Build());
    EXPECT_THAT(ReadRecords("IMAGE", DCM_ReferencedFileID), ElementsAre("DICOM\\IM01DCM"));
}

TEST_F(BuildSessionDicomDirTest, LeavesNoneThatIsNotWhole) {
    AddFile("A", {});
    ASSERT_TRUE(Build());
    {
        const test::FullDisk fullDisk;
        EXPECT_FALSE(Build());
    }
    const std::vector<fs::path> left(fs::directory_iterator(disc), {});
    EXPECT_THAT(left, ElementsAre(disc / "DICOM"));
}

} // namespace
