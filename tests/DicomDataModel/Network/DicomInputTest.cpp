#include "DicomDataModel/Network/DicomInput.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/ReceivedData.h"
#include "DicomDataModel/RawDicom.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/Sandbox.h"

#include <dcmtk/dcmdata/dctk.h>

#include <fstream>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif
#include <gtest/gtest.h>

namespace {

bool Reads(const std::string& bytes, E_TransferSyntax transferSyntax = EXS_LittleEndianImplicit) {
    DcmDataset dataset;
    ReceivedData data(test::AsBytes(bytes));
    return ReadDicomDataset(data, transferSyntax, dataset).good();
}

// Writes the data set as the toolkit does, with or without meta header.
std::string Save(DcmDataset& dataset, E_TransferSyntax transferSyntax, E_FileWriteMode mode = EWM_fileformat) {
    const std::string path = test::SandboxFolder() / "input.dcm";
    DcmFileFormat file(&dataset);
    EXPECT_TRUE(
        file.saveFile(path.c_str(), transferSyntax, EET_ExplicitLength, EGL_recalcGL, EPD_noChange, 0, 0, mode).good());
    return path;
}

} // namespace

TEST(DicomInput, ReadsEveryTransferSyntaxWithAndWithoutHeader) {
    DcmDataset dataset;
    dataset.putAndInsertString(DCM_SOPClassUID, UID_SecondaryCaptureImageStorage);
    dataset.putAndInsertString(DCM_SOPInstanceUID, "1.2.3");
    DcmItem* item = nullptr;
    dataset.findOrCreateSequenceItem(DCM_ContentSequence, item, -2);
    item->putAndInsertString(DCM_TextValue, "found");

    for (const auto transferSyntax : {EXS_LittleEndianImplicit, EXS_LittleEndianExplicit, EXS_BigEndianExplicit,
                                      EXS_DeflatedLittleEndianExplicit}) {
        std::string text;
        DMDataset(Save(dataset, transferSyntax)).GetSequenceItemString(tag::ContentSequence, tag::TextValue, text);
        EXPECT_EQ(text, "found") << DcmXfer(transferSyntax).getXferName();
        if (transferSyntax == EXS_DeflatedLittleEndianExplicit)
            continue; // cannot be told from the data
        DMDataset(Save(dataset, transferSyntax, EWM_dataset))
            .GetSequenceItemString(tag::ContentSequence, tag::TextValue, text = "");
        EXPECT_EQ(text, "found") << DcmXfer(transferSyntax).getXferName();
    }
}

TEST(DicomInput, NestedSequencesAreReadToADepthThatRealOnesNeverReach) {
    EXPECT_TRUE(Reads(test::NestedSequences(100)));
    EXPECT_FALSE(Reads(test::NestedSequences(1000)));
    EXPECT_FALSE(Reads(test::NestedSequences(100'000)));

    const std::string path = test::SandboxFolder() / "nested.dcm";
    std::ofstream(path, std::ios::binary) << test::NestedSequences(100'000);
    EXPECT_THROW(DMDataset{path}, DMException);
}

TEST(DicomInput, TruncatedDataIsRefused) {
    const std::string before = test::Element(tag::PatientID, "1234") + test::NestedSequences(2);
    const std::string whole = before + test::Element(tag::PixelData, std::string(100, 'p'));
    ASSERT_TRUE(Reads(whole));
    for (std::size_t length = 1; length < whole.size(); ++length)
        EXPECT_FALSE(Reads(whole.substr(0, length)) && length > before.size()) << length;
}

TEST(DicomInput, LengthsBeyondTheDataAreRefused) {
    for (const std::uint32_t length : {101u, 0x7FFFFFFFu, 0xFFFFFFFEu})
        EXPECT_FALSE(Reads(test::Header(tag::PixelData, length) + std::string(100, 'p'))) << length;
    EXPECT_FALSE(Reads(test::Header(tag::ContentSequence, 0xFFFFFFFE) + test::Header(0xFFFEE000, 0xFFFFFFFE)));
}

TEST(DicomInput, TypesOfDirectoryRecordsMayBeTooLong) {
#ifdef __SANITIZE_ADDRESS__
    const __lsan::ScopedDisabler theToolkitLosesTheRecordItWasReading;
#endif
    for (const std::size_t length : {18, 34, 66, 1000}) {
        const std::string type = test::Element(tag::DirectoryRecordType, std::string(length, 'X'));
        const std::string item = test::Header(0xFFFEE000, static_cast<std::uint32_t>(type.size())) + type;
        EXPECT_NO_THROW(Reads(test::Element(tag::DirectoryRecordSequence, item))) << length;
    }
}

TEST(DicomInput, MissingFilesAndOtherFilesAreRefused) {
    EXPECT_THROW(DMDataset{std::string("/no/such/file.dcm")}, DMException);
    const std::string path = test::SandboxFolder() / "readme.txt";
    std::ofstream(path) << "This is no image but a letter to whoever may open it in a viewer for images.\n";
    EXPECT_THROW(DMDataset{path}, DMException);
    std::ofstream(path, std::ios::trunc).flush();
    EXPECT_THROW(DMDataset{path}, DMException);
}
