#include "DicomDataModel/DataSets/DMDataset.h"

#include "DicomDataModel/DataSets/DMDicomAttributesContainer.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/RawDicom.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/Sandbox.h"
#include "Support/ServerProcess.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <fstream>
#include <gtest/gtest.h>

namespace {

using Code = DMDicomErrorCode;
constexpr auto SUCCESS = DMBasicErrorCode::SUCCESS;

std::string Find(const DMDataset& dataset, std::uint32_t tag) {
    std::string text;
    dataset.FindString(tag, text);
    return text;
}

std::string ValueOf(const DMDataset& dataset, std::uint32_t tag) {
    std::string text = "old";
    dataset.GetValueString(tag, text);
    return text;
}

std::string WriteFile(const std::string& bytes) {
    const auto path = test::SandboxFolder() / "file.dcm";
    std::ofstream(path, std::ios::binary) << bytes;
    return path;
}

// What another program reads there, converted by the toolkit itself.
std::string GetWithDcmtk(DMDataset& dataset, const DcmTagKey& tag) {
    DcmDataset copy(*dataset.GetDcmDataset());
    EXPECT_TRUE(copy.convertToUTF8().good());
    OFString text;
    copy.findAndGetOFStringArray(tag, text);
    return text.c_str();
}

} // namespace

TEST(DMDataset, IntegersAreReadFromTheirOwnKindAndFromText) {
    DMDataset dataset;
    dataset.SetUint16(tag::Rows, 512);
    dataset.SetValue(tag::NumberOfFrames, "70000");
    dataset.SetValue(tag::Modality, "CT");
    dataset.SetValue(tag::Columns, "");

    std::uint16_t small = 1;
    std::int32_t large = 1;
    EXPECT_EQ(dataset.FindUint16(tag::Rows, small), SUCCESS);
    EXPECT_EQ(small, 512);
    EXPECT_EQ(dataset.FindSint32(tag::NumberOfFrames, large), SUCCESS);
    EXPECT_EQ(large, 70000);
    EXPECT_EQ(dataset.FindUint16(tag::NumberOfFrames, small), SUCCESS);
    EXPECT_EQ(small, 4464); // the lower 16 bits

    EXPECT_EQ(dataset.FindUint16(tag::Modality, small), Code::VR_MISMATCH);
    EXPECT_EQ(dataset.FindUint16(tag::Columns, small), Code::NO_VALUE);
    EXPECT_EQ(dataset.FindUint16(tag::BitsStored, small), Code::TAG_NOT_FOUND);
    EXPECT_EQ(DMDataset(std::unique_ptr<DcmDataset>()).FindUint16(tag::Rows, small), Code::NO_DATASET);
    EXPECT_EQ(small, 4464);
    EXPECT_EQ(dataset.FindUint16OrDefault(tag::BitsStored, small, 12), Code::TAG_NOT_FOUND);
    EXPECT_EQ(small, 12);
    EXPECT_THROW(dataset.GetUint16(tag::BitsStored), DMException);
}

TEST(DMDataset, LongNumbersKeepTheirValueAndLongCodesAreCutInTheCopyOnly) {
    DMDataset dataset;
    dataset.SetValue(tag::PixelSpacing, "0.3515619933605194\\0.3515619933605194");
    dataset.SetValue(tag::ImageOrientationPatient, "6.123233995736766e-17\\1\\0\\0\\0\\-1");
    dataset.SetValue(tag::BodyPartExamined, "CHEST PA AND LATERAL\\HEAD");

    double spacing = 0;
    EXPECT_EQ(dataset.FindFloat64(tag::PixelSpacing, spacing), SUCCESS);
    EXPECT_EQ(spacing, 0.3515619933605194);
    EXPECT_EQ(Find(dataset, tag::ImageOrientationPatient), "6.123233995736766e-17\\1\\0\\0\\0\\-1");
    EXPECT_EQ(Find(dataset, tag::BodyPartExamined), "CHEST PA AND LAT\\HEAD");
    EXPECT_EQ(GetWithDcmtk(dataset, DCM_BodyPartExamined), "CHEST PA AND LATERAL\\HEAD");
}

TEST(DMDataset, AnyValueReadsAsText) {
    DMDataset dataset;
    dataset.SetValue(tag::PatientName, "DOE^JOHN  ");
    dataset.SetValue(tag::Rows, "65535");
    dataset.SetValue(0x00186020, "-5");      // Reference Pixel X0, SL
    dataset.SetValue(0x00189087, "1000.25"); // Diffusion b-value, FD
    dataset.SetSequenceItemString(tag::ViewCodeSequence, tag::CodeMeaning, "cranio-caudal");

    EXPECT_EQ(ValueOf(dataset, tag::PatientName), "DOE^JOHN");
    EXPECT_EQ(ValueOf(dataset, tag::Rows), "65535");
    EXPECT_EQ(ValueOf(dataset, 0x00186020), "-5");
    EXPECT_EQ(ValueOf(dataset, 0x00189087), "1000.25");
    EXPECT_EQ(ValueOf(dataset, tag::ConceptNameCodeSequence), "cranio-caudal"); // of every sequence
    EXPECT_EQ(ValueOf(dataset, tag::PatientID), "");

    std::string text;
    EXPECT_EQ(dataset.GetValueString(tag::PatientID, text), Code::TAG_NOT_FOUND);
    EXPECT_THROW(dataset.GetValueString(0x00091234, text), DMException); // unknown to the dictionary
}

TEST(DMDataset, RefusesValuesThatWouldBecomeOthers) {
    DMDataset dataset;
    for (const char* text : {"70000", "-1", "1.5", "many"})
        EXPECT_THROW(dataset.SetValue(tag::Rows, text), DMException) << text;
    EXPECT_THROW(dataset.SetValue(tag::PatientName, "J\xe9r\xf4me"), DMException); // not UTF-8
    EXPECT_EQ(dataset.ContainsTag(tag::PatientName), Code::TAG_NOT_FOUND);
    EXPECT_THROW(dataset.SetValue(tag::ContentSequence, "text"), DMException);
    EXPECT_THROW(dataset.AddSequenceItem(tag::PatientName, DMDataset()), DMException);
}

TEST(DMDataset, MovesToACharacterSetThatHoldsAllTexts) {
    DMDataset dataset;
    dataset.SetValue(tag::PatientName, "SMITH^ANN");
    EXPECT_EQ(dataset.ContainsTag(tag::SpecificCharacterSet), Code::TAG_NOT_FOUND);

    dataset.SetValue(tag::PatientName, "Müller^Jürgen");
    dataset.SetSequenceItemString(tag::ReferencedSeriesSequence, tag::StudyDescription, "Schädel");
    EXPECT_EQ(Find(dataset, tag::SpecificCharacterSet), "ISO_IR 100");

    dataset.SetValue(tag::GraphAttribute, "T Διονυσιος\r\n");
    EXPECT_EQ(Find(dataset, tag::SpecificCharacterSet), "ISO_IR 192");
    EXPECT_EQ(GetWithDcmtk(dataset, DCM_PatientName), "Müller^Jürgen");
    EXPECT_EQ(Find(dataset, tag::PatientName), "Müller^Jürgen");
    std::string description;
    dataset.GetSequenceItemString(tag::ReferencedSeriesSequence, tag::StudyDescription, description);
    EXPECT_EQ(description, "Schädel");

    dataset.SetValue(tag::SpecificCharacterSet, "ISO_IR 100"); // cannot hold the annotation
    EXPECT_EQ(Find(dataset, tag::SpecificCharacterSet), "ISO_IR 192");
    EXPECT_EQ(Find(dataset, tag::GraphAttribute), "T Διονυσιος\r\n");
}

TEST(DMDataset, ItemsTakeTheCharacterSetOfTheirNewDataset) {
    DMDataset greek, german;
    greek.SetValue(tag::SpecificCharacterSet, "ISO_IR 126");
    greek.SetValue(tag::CodeMeaning, "Διονυσιος");
    german.SetValue(tag::PatientName, "Müller");
    german.AddSequenceItem(tag::ConceptNameCodeSequence, greek);

    DMDataset item;
    ASSERT_EQ(german.GetSequenceItem(tag::ConceptNameCodeSequence, 0, item), SUCCESS);
    EXPECT_EQ(item.ContainsTag(tag::SpecificCharacterSet), Code::TAG_NOT_FOUND);
    EXPECT_EQ(Find(item, tag::CodeMeaning), "Διονυσιος");
    EXPECT_EQ(Find(german, tag::PatientName), "Müller");

    // A view of an item has its character set from around it, and takes it along.
    DMDataset copy;
    copy.AddSequenceItem(tag::ConceptNameCodeSequence, item);
    std::string meaning;
    copy.GetSequenceItemString(tag::ConceptNameCodeSequence, tag::CodeMeaning, meaning);
    EXPECT_EQ(meaning, "Διονυσιος");
}

TEST(DMDataset, SequencesAreWalkedToTheirEnd) {
    DMDataset dataset, item;
    for (const char* name : {"A", "B", "C"}) {
        DMDataset newItem;
        newItem.SetValue(tag::CodeValue, name);
        dataset.AddSequenceItem(tag::ConceptNameCodeSequence, newItem);
        newItem.SetValue(tag::CodeValue, "changed later");
    }
    std::string names;
    DMErrorCode result = SUCCESS;
    for (std::size_t i = 0; (result = dataset.GetSequenceItem(tag::ConceptNameCodeSequence, i, item)) == SUCCESS; ++i)
        names += Find(item, tag::CodeValue);
    EXPECT_EQ(names, "ABC");
    EXPECT_EQ(result, Code::END_OF_SEQUENCE);

    ASSERT_EQ(dataset.GetSequenceItem(tag::ConceptNameCodeSequence, 1, item), SUCCESS);
    EXPECT_EQ(Find(item, tag::CodeValue), "B");
    EXPECT_EQ(dataset.GetSequenceItem(tag::ContentSequence, 0, item), Code::TAG_NOT_FOUND);
    dataset.SetValue(tag::PatientID, "1");
    EXPECT_EQ(dataset.GetSequenceItem(tag::PatientID, 0, item), Code::VR_MISMATCH);

    dataset.SetSequenceItemString(tag::ConceptNameCodeSequence, tag::CodeValue, "X"); // changes the first item
    dataset.GetSequenceItem(tag::ConceptNameCodeSequence, 0, item);
    EXPECT_EQ(Find(item, tag::CodeValue), "X");
    EXPECT_EQ(dataset.GetSequenceItem(tag::ConceptNameCodeSequence, 3, item), Code::END_OF_SEQUENCE);
}

TEST(DMDataset, CreatorsAreWrittenForTheGroupsInUse) {
    DMDataset dataset;
    dataset.SetUint16(tag::MaximumNumberOfMatches, 300);
    dataset.PutPrivateCreators();
    EXPECT_EQ(dataset.ContainsTag(tag::PrivateCreator2E15), Code::TAG_NOT_FOUND);

    dataset.SetValue(tag::GraphAttribute, "N");
    dataset.PutPrivateCreators();
    EXPECT_EQ(Find(dataset, tag::PrivateCreator2E15), "VELTO01");
    EXPECT_EQ(dataset.ContainsTag(tag::PrivateCreator2E17), Code::TAG_NOT_FOUND);

    dataset.SetValue(tag::ImagePlane, "AXIAL");
    dataset.PutPrivateCreators();
    EXPECT_EQ(Find(dataset, tag::PrivateCreator2E17), "VELTO02");
}

TEST(DMDataset, AttributesMergeOnlyWhereNothingStands) {
    DMDicomAttributesContainer attributes;
    attributes.SetAttributeValue(tag::PatientID, "PID123");
    attributes.SetAttributeValue(tag::DiskNumber, "7");
    DMDataset dataset(attributes);

    EXPECT_EQ(dataset.MergeAttribute(DMDicomAttribute(tag::PatientID, "other")), DMBasicErrorCode::FUNCTION_FAILED);
    EXPECT_EQ(dataset.MergeAttribute(DMDicomAttribute(tag::Modality, "CT")), SUCCESS);
    EXPECT_EQ(dataset.PutAttribute(DMDicomAttribute(tag::ContentSequence, "x")), Code::TAG_ERROR);
    EXPECT_EQ(Find(dataset, tag::PatientID), "PID123");
    EXPECT_EQ(dataset.GetUint16(tag::DiskNumber), 7);
    DMDicomAttribute modality(tag::Modality);
    EXPECT_EQ(dataset.GetAttribute(modality), SUCCESS);
    EXPECT_EQ(modality.GetValue(), "CT");
}

TEST(DMDataset, SavedFilesAreReadBackAndNameTheWorkstation) {
    DMDataset dataset;
    dataset.SetValue(tag::SOPClassUID, UID_KeyObjectSelectionDocumentStorage);
    dataset.SetValue(tag::SOPInstanceUID, "1.2.3");
    dataset.SetValue(tag::PatientName, "山田^太郎");
    const std::string path = test::SandboxFolder() / "saved.dcm";
    dataset.SaveToFile(path);

    EXPECT_EQ(Find(DMDataset(path), tag::PatientName), "山田^太郎");
    DcmFileFormat file;
    ASSERT_TRUE(file.loadFile(path.c_str()).good());
    OFString version;
    file.getMetaInfo()->findAndGetOFString(DCM_ImplementationVersionName, version);
    EXPECT_EQ(version, "VELTO_DICOM_204");
    test::ServerProcess check({"dcmftest", path});
    EXPECT_EQ(check.WaitForEnd(), 0) << check.Output();

    EXPECT_THROW(dataset.SaveToFile("/dev/full"), DMException);
    EXPECT_THROW(dataset.SaveToFile("/no/such/folder/file.dcm"), DMException);
}

TEST(DMDataset, ChangedImagesStayValid) {
    const samples::Examination examination{.matrix = 64, .images = 1};
    DMDataset image(samples::CtThorax(examination).back()());
    image.SetValue(tag::PatientName, "Yamada^Tarou=山田^太郎");
    image.SetValue(tag::GraphAttribute, "T Διονυσιος\r\n");
    image.SetValue(tag::ImagePlane, "AXIAL");
    image.PutPrivateCreators();
    const std::string path = test::SandboxFolder() / "changed.dcm";
    image.SaveToFile(path);

    test::ServerProcess check({"dciodvfy", path});
    check.WaitForEnd();
    EXPECT_EQ(check.Output().find("Error"), std::string::npos) << check.Output();
}

TEST(DMDataset, LongValuesAreReadWhenTheyAreUsed) {
    const std::string pixels(10000, 'p');
    const auto path = WriteFile(test::Element(tag::PatientID, "42") + test::Element(tag::PixelData, pixels));
    DMDataset dataset(path);
    DcmElement* element = nullptr;
    ASSERT_TRUE(dataset.GetDcmDataset()->findAndGetElement(DCM_PixelData, element).good());
    EXPECT_FALSE(element->valueLoaded());

    dataset.SaveToFile(path); // over the file that still holds the pixels
    EXPECT_EQ(dataset.GetPixelData().size_bytes(), pixels.size());
    EXPECT_EQ(DMDataset(path).GetPixelData().front(), 'p' << 8 | 'p');
}

// What scanners and other programs have been seen to write.
TEST(DMDataset, SlightlyBrokenFilesLoad) {
    const auto item = test::Header(0xFFFEE000, test::undefinedLength);
    const auto itemEnd = test::Header(0xFFFEE00D, 0), sequenceEnd = test::Header(0xFFFEE0DD, 0);
    DMDataset dataset(WriteFile(test::Element(tag::SOPInstanceUID, "1.2.3") +                  // odd length
                                test::Element(tag::PatientName, std::string("DOE^J\0\0", 7)) + // padded with zeros
                                test::Element(tag::PatientID, "") +                            // must not be empty
                                test::Header(0x00091001, test::undefinedLength) + item +
                                test::Element(0x00091002, "private") + itemEnd + sequenceEnd + // private sequence
                                test::Header(tag::ReferencedImageSequence + 0x00200000, 0) +   // unknown tag
                                test::Header(tag::ContentSequence, test::undefinedLength) + item + sequenceEnd +
                                sequenceEnd)); // wrong end
    EXPECT_EQ(Find(dataset, tag::SOPInstanceUID), "1.2.3");
    EXPECT_EQ(Find(dataset, tag::PatientName), "DOE^J");
    std::string text;
    EXPECT_EQ(dataset.GetValueString(tag::PatientID, text), Code::NO_VALUE);
    EXPECT_EQ(dataset.ContainsTag(tag::ContentSequence), SUCCESS);
}

TEST(DMDataset, PrivateTextsOfUnknownRepresentationAreRead) {
    // Explicit VR, as an archive that does not know the attribute writes it.
    const auto path = WriteFile(std::string("\x08\0\x05\0CS\x0a\0ISO_IR 100", 18) +
                                std::string("\x15\x2e\x69\x10UN\0\0\x06\0\0\0N J\xe9r ", 18));
    EXPECT_EQ(Find(DMDataset(path), tag::GraphAttribute), "N Jér");
}

TEST(DMDataset, RecordTypesNameTheirLevel) {
    const std::pair<const char*, int> levels[] = {{"PATIENT", 5},   {"STUDY", 4},    {"STUDY ROOT", 4},
                                                  {"SERIES", 3},    {"IMAGE", 2},    {"SR DOCUMENT", 2},
                                                  {"ENCAP DOC", 2}, {"PRIVATE", -1}, {"", -1}};
    for (const auto& [text, level] : levels) {
        DMDataset dataset;
        dataset.SetValue(tag::DirectoryRecordType, text);
        EXPECT_EQ(dataset.GetLevelFromText(tag::DirectoryRecordType), level) << text;
    }
}
