#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Discs/DMDicomDirFile.h"
#include "DicomDataModel/Discs/DMDicomDirFind.h"
#include "DicomDataModel/Discs/DMDicomDirGet.h"
#include "DicomDataModel/Requests/DMDicomCommandFacade.h"
#include "DicomMedium.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/System/NativePath.h"
#include "Support/Failures.h"
#include "Support/ServerProcess.h"

#include <dcmtk/dcmdata/dctk.h>

#include <fstream>
#include <future>
#include <gmock/gmock.h>

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;
using State = DMDicomConnection::State;

const std::vector<test::MediumImage> twoPatients = {
    {"PID123", "A", "1", 1}, {"PID123", "A", "1", 2}, {"PID123", "A", "2", 1},
    {"PID123", "B", "1", 1}, {"PID9", "C", "1", 1},   {"PID9", "C", "1", 2},
};

class DMDicomDirTest : public testing::Test {
protected:
    DMDicomDirTest() { fs::remove_all(folder); }

    std::unique_ptr<DMDicomDirFile> Open() {
        auto medium = std::make_unique<DMDicomDirFile>(folder.string() + "\\", DicomService::DicomDir, "DISC");
        medium->Connect();
        return medium;
    }

    static std::vector<std::string> Find(DMDicomConnection& medium, const char* level, std::uint32_t wanted,
                                         std::uint32_t keyTag = 0, const std::string& key = {}) {
        DMDataset request;
        request.SetValue(tag::QueryRetrieveLevel, level);
        request.SetValue(wanted, "");
        if (keyTag)
            request.SetValue(keyTag, key);
        std::vector<std::string> values;
        for (const auto& response : DMDicomDirFind(medium, DicomCommandKind::Query).Query(request))
            response->FindString(wanted, values.emplace_back());
        return values;
    }

    static std::unique_ptr<DMDataset> Get(DMDicomConnection& medium, const std::string& uid,
                                          const std::string& patientId = {}) {
        DMDataset request;
        request.SetValue(tag::PatientID, patientId);
        return DMDicomDirGet(medium, DicomCommandKind::GetImage).NAction(uid, patientId.empty() ? nullptr : &request);
    }

    const fs::path folder = test::SandboxFolder() / "medium";
};

std::unique_ptr<DMDataset> RequestImagesOf(const char* study, const char* series) {
    auto request = std::make_unique<DMDataset>();
    request->SetValue(tag::QueryRetrieveLevel, "IMAGE");
    request->SetValue(tag::StudyInstanceUID, test::UidOf(study));
    request->SetValue(tag::SeriesInstanceUID, test::UidOf(series));
    return request;
}

std::string PixelOf(const DMDataset& image) {
    return std::to_string(image.GetPixelData()[0] & 0xFF);
}

TEST_F(DMDicomDirTest, FindsWhatLiesBelowTheKey) {
    test::WriteMedium(folder, twoPatients);
    const auto medium = Open();
    EXPECT_THAT(Find(*medium, "STUDY", tag::StudyDescription), ElementsAre("Study A", "Study B", "Study C"));
    EXPECT_THAT(Find(*medium, "STUDY", tag::StudyDescription, tag::PatientID, "PID123"),
                ElementsAre("Study A", "Study B"));
    EXPECT_THAT(Find(*medium, "STUDY", tag::PatientName, tag::PatientID, "PID9"), ElementsAre("Name^PID9"));
    EXPECT_THAT(Find(*medium, "SERIES", tag::SeriesInstanceUID, tag::StudyInstanceUID, test::UidOf("A")),
                ElementsAre(test::UidOf("A1"), test::UidOf("A2")));
    EXPECT_THAT(Find(*medium, "IMAGE", tag::SOPInstanceUID, tag::SeriesInstanceUID, test::UidOf("C1")),
                ElementsAre(test::UidOf("C11"), test::UidOf("C12")));
    EXPECT_THAT(Find(*medium, "SERIES", tag::SeriesInstanceUID), IsEmpty());
    EXPECT_THAT(Find(*medium, "PATIENT", tag::PatientID), IsEmpty());
}

TEST_F(DMDicomDirTest, TellsWhoseTheSeriesAndImagesAreOfAStudyOfTwoPatients) {
    test::WriteMedium(folder, {{"RIGHT", "A", "1", 1}, {"WRONG", "A", "2", 1}});
    const auto medium = Open();
    const auto study = test::UidOf("A");
    EXPECT_THAT(Find(*medium, "SERIES", tag::PatientID, tag::StudyInstanceUID, study), ElementsAre("RIGHT", "WRONG"));
    EXPECT_THAT(Find(*medium, "IMAGE", tag::PatientID, tag::SeriesInstanceUID, test::UidOf("A2")),
                ElementsAre("WRONG"));
}

TEST_F(DMDicomDirTest, OfAnImageThatTwoPatientsHaveReadsTheWantedOnes) {
    test::WriteMedium(folder, {{"FIRST", "A", "1", 1}, {"SECOND", "A", "1", 1}});
    const auto medium = Open();
    for (const auto& [wanted, found] : {std::pair("FIRST", "FIRST"), {"SECOND", "SECOND"}, {"", "FIRST"}})
        EXPECT_EQ(Get(*medium, test::UidOf("A11"), wanted)->FindValue(tag::PatientID), found);
}

// As from a device that has begun its numbers anew: one UID for three images, and one for the series of two of them.
TEST_F(DMDicomDirTest, TellsImagesWithTheSameUidApartByTheirSeriesAndStudy) {
    test::WriteMedium(folder, {{"PID1", "A", "1", 11}, {"PID1", "A", "11", 1}, {"PID1", "A1", "1", 1}});
    const auto medium = Open();
    for (const auto& [study, series] : {std::pair("A", "A1"), {"A", "A11"}, {"A1", "A11"}}) {
        const auto request = RequestImagesOf(study, series);
        EXPECT_THAT(DMDicomDirFind(*medium, DicomCommandKind::Query).Query(*request), testing::SizeIs(1));
        const auto image =
            DMDicomDirGet(*medium, DicomCommandKind::GetImage).NAction(test::UidOf("A111"), request.get());
        ASSERT_TRUE(image);
        EXPECT_EQ(image->FindValue(tag::StudyInstanceUID), test::UidOf(study));
        EXPECT_EQ(image->FindValue(tag::SeriesInstanceUID), test::UidOf(series));
    }
}

TEST_F(DMDicomDirTest, ReadsImagesWholeSoThatTheMediumMayGo) {
    test::WriteMedium(folder, twoPatients);
    const auto medium = Open();
    const auto image = Get(*medium, test::UidOf("C12"));
    ASSERT_TRUE(image);
    fs::remove_all(folder / "DICOM");
    EXPECT_EQ(PixelOf(*image), "2");
    EXPECT_FALSE(Get(*medium, test::UidOf("C13"))) << "not on this medium";
}

TEST_F(DMDicomDirTest, AnswersTheWorkflowsLikeAnArchive) {
    test::WriteMedium(folder, twoPatients);
    const std::string address = folder.string() + "\\";
    DMDicomCommandFacade search, load;
    search.Connect(address, DicomConnectionType::DicomDir, DicomCommandKind::Query, "", 0);
    load.Connect(address, DicomConnectionType::DicomDir, DicomCommandKind::GetImage, "", 0);
    DMDataset request;
    request.SetValue(tag::QueryRetrieveLevel, "STUDY");
    EXPECT_EQ(search.Query(request).size(), 3u);
    EXPECT_TRUE(load.NAction(test::UidOf("A11")));
}

TEST_F(DMDicomDirTest, FindsFilesOnADriveAndInAnyCase) {
    test::WriteMedium(folder, twoPatients);
    fs::rename(folder / "DICOM", folder / "dicom");
    fs::rename(folder / "dicom/IM1", folder / "dicom/im1");
    fs::rename(folder / "DICOMDIR", folder / "dicomdir");
    fs::create_directories(platform::NativePath("C:\\").parent_path());
    fs::remove_all(platform::NativePath("C:\\disc"));
    fs::copy(folder, platform::NativePath("C:\\disc"), fs::copy_options::recursive);
    DMDicomDirFile drive("C:\\disc\\", DicomService::DicomDir, "");
    drive.Connect();
    EXPECT_TRUE(Get(drive, test::UidOf("A11")));
}

TEST_F(DMDicomDirTest, FindsTheDirectoryOfCopiedDiscs) {
    const fs::path disc = folder / "Disc of 2024";
    test::WriteMedium(disc, twoPatients);
    for (const auto& entry : std::vector<fs::directory_entry>(fs::recursive_directory_iterator(disc), {}))
        if (entry.is_regular_file())
            fs::rename(entry, entry.path().string() + ";1");
    for (const fs::path& address : {folder, disc, disc / "DICOMDIR;1"}) {
        DMDicomDirFile medium(address.string() + "\\", DicomService::DicomDir, "DISC");
        medium.Connect();
        EXPECT_EQ(Find(medium, "STUDY", tag::StudyDescription).size(), 3u) << address;
        EXPECT_TRUE(Get(medium, test::UidOf("C11"))) << address;
    }
}

TEST_F(DMDicomDirTest, TellsWhichDiscsAreOnAStick) {
    test::WriteMedium(folder / "MR", twoPatients);
    test::WriteMedium(folder / "CT", {{"PID5", "M", "1", 1}});
    EXPECT_THAT(test::FailureOf([&] { Open(); }), testing::EndsWith("Enter the folder of one of them:\nCT\nMR"));
}

TEST_F(DMDicomDirTest, LooksForDiscsInRealFoldersOnly) {
    const fs::path elsewhere = test::SandboxFolder() / "elsewhere";
    test::WriteMedium(elsewhere, {{"PID5", "M", "1", 1}});
    test::WriteMedium(folder / "CT", twoPatients);
    fs::create_directory_symlink(elsewhere, folder / "link");
    for (const char* const name : {"a", "b", "c"})
        fs::create_symlink(name, folder / name); // which lead nowhere
    EXPECT_EQ(Find(*Open(), "STUDY", tag::StudyDescription).size(), 3u);
}

TEST_F(DMDicomDirTest, TellsWhatHelpsWhenTheDirectoryIsScratched) {
    test::WriteMedium(folder, twoPatients);
    const fs::path directory = folder / "DICOMDIR";
    fs::resize_file(directory, fs::file_size(directory) / 2);
    EXPECT_THAT(test::FailureOf([&] { Open(); }), testing::HasSubstr("dcmmkdir makes a new one"));
}

TEST_F(DMDicomDirTest, NoticesAnotherMedium) {
    test::WriteMedium(folder, twoPatients);
    const auto medium = Open();
    // The new disc has a file of the same name for another patient.
    fs::remove_all(folder);
    test::WriteMedium(folder, {{"OTHER", "X", "1", 7}});
    try {
        Get(*medium, test::UidOf("A11"));
        ADD_FAILURE() << "an image of another patient";
    } catch (const DMException& exception) {
        EXPECT_EQ(exception.GetErrorCode(), DMDicomErrorCode::DICOMDIR_MOVED);
        EXPECT_EQ(exception.GetDescription(), "DicomDir media has changed, refresh worklist");
    }
    EXPECT_EQ(medium->GetState(), State::Closed);
    EXPECT_TRUE(medium->IsExpired());

    // A new search reads it; looking into a study that is shown does not.
    EXPECT_THAT(Find(*medium, "STUDY", tag::PatientID, tag::StudyInstanceUID, test::UidOf("A")), ElementsAre("PID123"));
    EXPECT_THAT(Find(*medium, "STUDY", tag::PatientID), ElementsAre("OTHER"));
    EXPECT_TRUE(Get(*medium, test::UidOf("X17")));
}

TEST_F(DMDicomDirTest, NoticesAnotherMediumThatHasAnImageWithTheSameUid) {
    test::WriteMedium(folder, {{"PID1", "A", "11", 1}});
    const auto medium = Open();
    fs::remove_all(folder);
    test::WriteMedium(folder, {{"OTHER", "A1", "1", 1}});
    const auto request = RequestImagesOf("A", "A11");
    DMDicomDirGet get(*medium, DicomCommandKind::GetImage);
    EXPECT_EQ(test::ErrorOf([&] { get.NAction(test::UidOf("A111"), request.get()); }),
              DMDicomErrorCode::DICOMDIR_MOVED);
}

TEST_F(DMDicomDirTest, FollowsALinkThatLeadsToAnotherMediumNow) {
    const fs::path former = test::SandboxFolder() / "former", present = test::SandboxFolder() / "present";
    test::WriteMedium(former, twoPatients);
    test::WriteMedium(present, {{"OTHER", "X", "1", 7}});
    fs::create_directory_symlink(former, folder);
    const auto medium = Open();
    fs::remove(folder);
    fs::create_directory_symlink(present, folder);
    medium->Connect();
    EXPECT_THAT(Find(*medium, "STUDY", tag::PatientID), ElementsAre("OTHER"));
}

TEST_F(DMDicomDirTest, NoticesAnotherMediumOfAWriterThatGivesThemNoUid) {
    const auto write = [&](const std::vector<test::MediumImage>& images) {
        fs::remove_all(folder);
        test::WriteMedium(folder, images);
        std::fstream file(folder / "DICOMDIR", std::ios::in | std::ios::out | std::ios::binary);
        std::string beginning(1000, '\0');
        file.read(beginning.data(), std::ssize(beginning));
        const auto uid = beginning.find(std::string("\x02\0\x03\0UI", 6)) + 8;
        file.clear();
        file.seekp(static_cast<std::streamoff>(uid));
        file << std::string(static_cast<unsigned char>(beginning.at(uid - 2)), '\0');
    };
    write(twoPatients);
    const auto medium = Open();
    EXPECT_THAT(Find(*medium, "STUDY", tag::PatientID), testing::SizeIs(3));
    write({{"OTHER", "X", "1", 7}});
    medium->Connect();
    EXPECT_THAT(Find(*medium, "STUDY", tag::PatientID), ElementsAre("OTHER"));
}

TEST_F(DMDicomDirTest, OpensNothingOutsideTheMedium) {
    test::WriteMedium(folder / "inside", twoPatients);
    test::WriteMedium(folder, {{"SECRET", "S", "1", 1}});
    fs::create_symlink(folder / "DICOM", folder / "inside" / "LINK");
    fs::create_symlink("IM2", folder / "inside" / "DICOM" / "INNER");
    const std::pair<const char*, bool> fileIds[] = {
        {"DICOM\\IM1", true},
        {"DICOM\\INNER", true},
        {"dicom\\im1", true},
        {"..\\DICOM\\IM1", false},
        {"DICOM\\..\\..\\DICOM\\IM1", false},
        {"../DICOM/IM1", false},
        {"\\DICOM\\IM1", false},
        {"LINK\\IM1", false},
        {"DICOM", false},
        {"", false},
    };
    DMDicomDirFile medium((folder / "inside").string() + "\\", DicomService::DicomDir, "");
    medium.Connect();
    for (const auto& [fileId, isFound] : fileIds)
        EXPECT_EQ(!medium.FindFile(fileId).empty(), isFound) << fileId;

    test::WriteDicomDir(folder / "inside" / "DICOMDIR", {{"IMAGE",
                                                          {{DCM_ReferencedFileID, "..\\DICOM\\IM1"},
                                                           {DCM_ReferencedSOPInstanceUIDInFile, test::UidOf("S11")}}}});
    DMDicomDirFile hostile((folder / "inside").string() + "\\", DicomService::DicomDir, "");
    hostile.Connect();
    EXPECT_FALSE(Get(hostile, test::UidOf("S11")));
}

TEST_F(DMDicomDirTest, OpensFilesWithLongNames) {
    test::WriteMedium(folder, twoPatients);
    const std::string name = test::UidOf("A11") + ".2026.12.31.dcm";
    fs::rename(folder / "DICOM" / "IM1", folder / "DICOM" / name);
    test::WriteDicomDir(folder / "DICOMDIR", {{"IMAGE",
                                               {{DCM_ReferencedFileID, "DICOM\\" + name},
                                                {DCM_ReferencedSOPInstanceUIDInFile, test::UidOf("A11")}}}});
    EXPECT_TRUE(Get(*Open(), test::UidOf("A11")));
}

TEST_F(DMDicomDirTest, FollowsTheLinksAndNotTheOrderOfTheFile) {
    fs::create_directories(folder);
    const auto study = [](const char* name, int next, int lower) {
        return test::DirectoryRecord{
            "STUDY", {{DCM_StudyInstanceUID, test::UidOf(name)}, {DCM_StudyID, name}}, next, lower};
    };
    const auto patient = [](const char* id, int next, int lower) {
        return test::DirectoryRecord{"PATIENT", {{DCM_PatientID, id}}, next, lower};
    };
    // All patients first, then all studies.
    test::WriteDicomDir(folder / "DICOMDIR", {patient("P1", 1, 2), patient("P2", -1, 4), study("A", 3, -1),
                                              study("B", -1, -1), study("C", -1, -1)});
    EXPECT_THAT(Find(*Open(), "STUDY", tag::StudyID, tag::PatientID, "P1"), ElementsAre("A", "B"));
    EXPECT_THAT(Find(*Open(), "STUDY", tag::StudyID, tag::PatientID, "P2"), ElementsAre("C"));

    // Links in a circle, and to nowhere: the order of the file has to do.
    test::WriteDicomDir(folder / "DICOMDIR",
                        {patient("P1", 0, 1), study("A", 0, 1), patient("P2", -1, -1), study("C", 0, -1)});
    EXPECT_THAT(Find(*Open(), "STUDY", tag::StudyID, tag::PatientID, "P1"), ElementsAre("A"));
    EXPECT_THAT(Find(*Open(), "STUDY", tag::StudyID, tag::PatientID, "P2"), ElementsAre("C"));
}

TEST_F(DMDicomDirTest, ShowsCompressedImagesOrSaysWhyNot) {
    test::WriteMedium(folder, twoPatients);
    for (const auto& [option, name] : {std::pair{"--j2k", "IM1"}, std::pair{"--rle", "IM2"}}) {
        test::ServerProcess tool({"gdcmconv", option, name, name}, folder / "DICOM");
        ASSERT_EQ(tool.WaitForEnd(), 0) << tool.Output();
    }
    const auto medium = Open();
    const auto image = Get(*medium, test::UidOf("A11"));
    ASSERT_TRUE(image);
    EXPECT_EQ(PixelOf(*image), "1");
    try {
        Get(*medium, test::UidOf("A12"));
        ADD_FAILURE() << "cannot be decoded";
    } catch (const DMException& exception) {
        EXPECT_THAT(exception.GetDescription(), testing::HasSubstr("RLE Lossless"));
    }
}

TEST_F(DMDicomDirTest, RefusesWhatIsNoMedium) {
    fs::create_directories(folder);
    std::ofstream(folder / "note") << "no disc";
    EXPECT_EQ(test::ErrorOf([&] { Open(); }), DMDicomErrorCode::ARCHIVE_NOT_FOUND);
    std::ofstream(folder / "DICOMDIR") << "This is a text that is no directory at all, whatever its name.";
    EXPECT_NE(test::ErrorOf([&] { Open(); }), DMBasicErrorCode::SUCCESS);

    DMDicomDirFile network("\\\\server\\disc\\", DicomService::DicomDir, "");
    EXPECT_EQ(test::ErrorOf([&] { Get(network, "1.2"); }), DMBasicErrorCode::OBJECT_INVALID);
}

TEST_F(DMDicomDirTest, ACancelEndsTheWaitForADiscThatWasTakenOut) {
    test::WriteMedium(folder, twoPatients);
    const auto medium = Open();
    medium->SetIdle();
    fs::remove_all(folder);
    const auto start = std::chrono::steady_clock::now();
    auto opened = std::async(std::launch::async, [&] { EXPECT_THROW(medium->Connect(), DMException); });
    while (medium->GetState() != State::InUse)
        std::this_thread::yield();
    medium->Cancel();
    opened.wait();
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10)) << "a drive has 15 s to start";
}

TEST_F(DMDicomDirTest, IsSharedByAllWhoWantTheSameMedium) {
    test::WriteMedium(folder, twoPatients);
    const auto medium = Open();
    const std::string address = medium->GetAddress();
    const auto reuse = [&](const std::string& where, const char* aeTitle, int quality) {
        return medium->TryReuse(where, DicomService::DicomDir, aeTitle, DicomConnectionType::DicomDir, quality, "");
    };
    EXPECT_TRUE(reuse(address, "DISC", 0));
    EXPECT_TRUE(reuse(address, "DISC", 2)) << "in use, and of whatever quality";
    EXPECT_FALSE(reuse(address, "OTHER", 0));
    EXPECT_FALSE(reuse("D:\\", "DISC", 0));
    medium->Cancel();
    EXPECT_EQ(medium->GetState(), State::Idle);
    EXPECT_TRUE(reuse(address, "DISC", 0));
    EXPECT_EQ(medium->GetState(), State::InUse);
}

} // namespace
