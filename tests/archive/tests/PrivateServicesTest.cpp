#include "Support/Waiting.h"
#include "archive/tests/Requester.h"

#include <gmock/gmock.h>

using test::PracticeArchive;

namespace {

constexpr int finished = 0;
constexpr int studyNotFound = 513;
constexpr int pending = 525;

PracticeArchive::Settings Holding(const std::vector<std::string>& uids, std::vector<std::string> orders = {}) {
    const auto folder = NewFolder("objects");
    for (const auto& uid : uids)
        WriteImage(folder, uid);
    return {.objects = {folder}, .orders = std::move(orders)};
}

// What the archive holds of an image now.
std::unique_ptr<DcmDataset> Get(const PracticeArchive& archive, const std::string& uid) {
    Requester requester(archive, PrivateClass(16));
    return requester.Act(0, uid).data;
}

std::vector<Uint16> PixelsOf(DcmDataset& data) {
    const Uint16* pixels = nullptr;
    unsigned long count = 0;
    data.findAndGetUint16Array(DCM_PixelData, pixels, &count);
    return {pixels, pixels + count};
}

// Asks until a change is over, and answers its last status.
int WaitForChange(const PracticeArchive& archive, const std::string& transaction) {
    Requester requester(archive, PrivateClass(8));
    int status = pending;
    test::ProcessEventsUntil([&] { return (status = requester.Act(3, transaction).status) != pending; });
    return status;
}

} // namespace

TEST(PrivateServices, CompressAnImageWhenOnlyThatIsProposed) {
    const PracticeArchive archive(Holding({"1.1.1"}));
    EXPECT_EQ(PixelsOf(*Get(archive, "1.1.1")), ImagePixels());

    for (const char* transferSyntax : {UID_JPEG2000LosslessOnlyTransferSyntax, UID_JPEG2000TransferSyntax}) {
        Requester requester(archive, PrivateClass(16), transferSyntax);
        auto answer = requester.Act(0, "1.1.1");
        EXPECT_EQ(answer.instance, "1.1.1");
        ASSERT_TRUE(answer.data);
        // Another codec must make the same pixels of it.
        const auto folder = NewFolder("compressed");
        const auto compressed = folder / "compressed.dcm";
        const auto plain = folder / "plain.dcm";
        DcmFileFormat(answer.data.release(), OFFalse).saveFile(compressed.c_str(), DcmXfer(transferSyntax).getXfer());
        EXPECT_EQ(test::ServerProcess({"gdcmconv", "--raw", compressed, plain}).WaitForEnd(), 0);
        DcmFileFormat file;
        ASSERT_TRUE(file.loadFile(plain.c_str()).good());
        EXPECT_EQ(PixelsOf(*file.getDataset()), ImagePixels());
    }
}

TEST(PrivateServices, GiveDocumentsInAnyTransferSyntax) {
    const PracticeArchive archive({.objects = {WriteImage(NewFolder("objects"), "1.1.1", {}, {})}});
    Requester requester(archive, PrivateClass(16), UID_JPEG2000LosslessOnlyTransferSyntax);
    const auto answer = requester.Act(0, "1.1.1");
    ASSERT_TRUE(answer.data);
    EXPECT_EQ(ValueOf(*answer.data, DCM_PatientID), "P1");
}

TEST(PrivateServices, GiveCompressedObjectsInPlainForm) {
    const auto folder = NewFolder("compressed");
    const std::map<std::string, std::string> codecs = {
        {"1.1.1", "--j2k"}, {"1.1.2", "--jpeg"}, {"1.1.3", "--jpegls"}, {"1.1.4", "--rle"}};
    for (const auto& [uid, codec] : codecs) {
        const auto plain = WriteImage(NewFolder("plain"), uid);
        EXPECT_EQ(test::ServerProcess({"gdcmconv", codec, plain, folder / uid}).WaitForEnd(), 0);
    }
    const PracticeArchive archive({.objects = {folder}});
    for (const auto& [uid, codec] : codecs) {
        const auto data = Get(archive, uid);
        ASSERT_TRUE(data) << codec;
        EXPECT_EQ(PixelsOf(*data), ImagePixels()) << codec;
    }
}

TEST(PrivateServices, CompressColoursOfBothArrangements) {
    constexpr std::size_t size = imageRows * imageColumns;
    std::vector<Uint8> planes(3 * size, 30);
    std::fill_n(planes.begin(), size, 10);
    std::fill_n(planes.begin() + size, size, 20);
    std::vector<Uint16> words(planes.size() / 2);
    std::memcpy(words.data(), planes.data(), planes.size());
    const auto folder = NewFolder("colour");
    const auto inPlanes = WriteImage(folder, "1.1.1",
                                     {{DCM_SamplesPerPixel, "3"},
                                      {DCM_PhotometricInterpretation, "RGB"},
                                      {DCM_PlanarConfiguration, "1"},
                                      {DCM_BitsAllocated, "8"},
                                      {DCM_BitsStored, "8"},
                                      {DCM_HighBit, "7"},
                                      {DCM_PixelRepresentation, "0"}},
                                     words);
    const PracticeArchive archive({.objects = {inPlanes}});
    Requester requester(archive, PrivateClass(16), UID_JPEG2000LosslessOnlyTransferSyntax);
    auto answer = requester.Act(0, "1.1.1");
    ASSERT_TRUE(answer.data);
    EXPECT_EQ(ValueOf(*answer.data, DCM_PlanarConfiguration), "0");
    const auto compressed = folder / "compressed.dcm";
    DcmFileFormat(answer.data.release(), OFFalse).saveFile(compressed.c_str(), EXS_JPEG2000LosslessOnly);

    const PracticeArchive other({.objects = {compressed}});
    const auto plain = Get(other, "1.1.1");
    ASSERT_TRUE(plain);
    EXPECT_EQ(ValueOf(*plain, DCM_PlanarConfiguration), "0");
    const auto pixels = PixelsOf(*plain);
    EXPECT_EQ(pixels.size(), words.size());
    EXPECT_THAT(std::vector(pixels.begin(), pixels.begin() + 3),
                testing::ElementsAre(10 | 20 << 8, 30 | 10 << 8, 20 | 30 << 8));
}

TEST(PrivateServices, GiveOnlyTheImageThatWasMeant) {
    PracticeArchive archive(Holding({"1.1.1", "1.1.2"}, {"offline 1.1.2 12"}));
    Requester requester(archive, PrivateClass(16));
    const DcmTagKey fileName(0x2E15, 0x106D);
    EXPECT_EQ(requester.Act(0, "1.1.1", {{fileName, "00000001.dcm"}}).status, 0);
    EXPECT_EQ(requester.Act(0, "1.1.1", {{fileName, "00000002.dcm"}}).status, STATUS_N_NoSuchSOPInstance);
    EXPECT_EQ(requester.Act(0, "1.1.3").status, STATUS_N_NoSuchSOPInstance);

    // An image that is offline has a failure status and a data set.
    const auto offline = requester.Act(0, "1.1.2");
    EXPECT_NE(offline.status, 0);
    ASSERT_TRUE(offline.data);
    EXPECT_EQ(ValueOf(*offline.data, DcmTagKey(0x2E15, 0x106C)), "12");
    archive.Order("offline 1.1.2 0");
    EXPECT_EQ(requester.Act(0, "1.1.2").status, 0);
}

TEST(PrivateServices, KeepTheAnnotationsOfAnImage) {
    PracticeArchive archive(Holding({"1.1.1", "1.1.2"}));
    Requester requester(archive, PrivateClass(7));
    const std::string text = "N\r\nL 1 2 3 4\r\nP " + std::string(2000, 'x');
    const Attributes image{{DCM_QueryRetrieveLevel, "IMAGE"}, {DCM_SOPInstanceUID, "1.1.1"}};
    auto request = image;
    request[Annotations] = text;
    EXPECT_EQ(requester.Set("1.1.1", request).status, 0);
    archive.Restart();
    EXPECT_EQ(ValueOf(*Get(archive, "1.1.1"), Annotations), text);
    EXPECT_EQ(ValueOf(*Get(archive, "1.1.2"), Annotations), "");
    EXPECT_EQ(PixelsOf(*Get(archive, "1.1.1")), ImagePixels());

    Requester again(archive, PrivateClass(7));
    request = image;
    request[DCM_PatientName] = "Other";
    EXPECT_EQ(again.Set("1.1.1", request).status, STATUS_N_NoSuchAttribute);
    EXPECT_EQ(again.Set("1.1.2", request).status, STATUS_N_NoSuchSOPInstance);
}

TEST(PrivateServices, SetAnAttributeInAllThatTheRequestNames) {
    const PracticeArchive archive(Holding({"1.1.1", "1.2.1", "2.1.1"}));
    Requester requester(archive, PrivateClass(11));
    const DcmTagKey diagnosed(0x2E15, 0x1061);
    const auto set = [&](const char* level, const DcmTagKey& key, const std::string& uid, const DcmTagKey& tag) {
        return requester.Act(0, uid, {{DCM_QueryRetrieveLevel, level}, {key, uid}, {tag, "Y"}}).status;
    };
    EXPECT_EQ(set("STUDY", DCM_StudyInstanceUID, "1", diagnosed), 0);
    EXPECT_EQ(set("SERIES", DCM_SeriesInstanceUID, "1.2", DCM_SeriesDescription), 0);
    EXPECT_EQ(set("STUDY", DCM_PatientID, "P1", DCM_PatientComments), 0); // a patient has no level of its own
    EXPECT_EQ(set("STUDY", DCM_StudyInstanceUID, "9", diagnosed), STATUS_N_NoSuchSOPInstance);

    const auto values = [&](const char* uid) {
        const auto data = Get(archive, uid);
        return ValueOf(*data, diagnosed) + "," + ValueOf(*data, DCM_SeriesDescription) + "," +
               ValueOf(*data, DCM_PatientComments);
    };
    EXPECT_EQ(values("1.1.1"), "Y,,Y");
    EXPECT_EQ(values("1.2.1"), "Y,Y,Y");
    EXPECT_EQ(values("2.1.1"), ",,Y");
}

TEST(PrivateServices, MakeAPatientAnother) {
    const PracticeArchive archive(Holding({"1.1.1"}));
    Requester requester(archive, PrivateClass(11));
    // The new data come first, when no study has the new ID yet; then the old ID.
    EXPECT_EQ(requester
                  .Act(0, "P2",
                       {{DCM_QueryRetrieveLevel, "PAT_IS"},
                        {DCM_PatientID, "P2"},
                        {DCM_SpecificCharacterSet, "ISO_IR 192"},
                        {DCM_PatientName, "J\xC3\xA4ger"},
                        {DCM_StudyDescription, "not of the patient"}})
                  .status,
              0);
    EXPECT_EQ(ValueOf(*Get(archive, "1.1.1"), DCM_PatientName), "Doe^John");
    EXPECT_EQ(requester
                  .Act(0, "P2",
                       {{DCM_QueryRetrieveLevel, "PAT_IS"}, {DCM_PatientID, "P2"}, {DCM_RETIRED_OtherPatientIDs, "P1"}})
                  .status,
              0);
    const auto changed = Get(archive, "1.1.1");
    EXPECT_EQ(ValueOf(*changed, DCM_PatientID), "P2");
    EXPECT_EQ(ValueOf(*changed, DCM_PatientName), "J\xC3\xA4ger");
    EXPECT_EQ(ValueOf(*changed, DCM_SpecificCharacterSet), "ISO_IR 192");
    EXPECT_EQ(ValueOf(*changed, DCM_StudyDescription), "");
}

TEST(PrivateServices, DeleteOneImage) {
    PracticeArchive archive(Holding({"1.1.1", "1.1.2"}));
    const auto remove = [&](const char* uid, const char* study) {
        Requester requester(archive, PrivateClass(11));
        return requester
            .Act(1, uid,
                 {{DCM_SOPInstanceUID, uid},
                  {DCM_QueryRetrieveLevel, "IMAGE"},
                  {DCM_SeriesInstanceUID, "1.1"},
                  {DCM_StudyInstanceUID, study}})
            .status;
    };
    EXPECT_EQ(remove("1.1.1", "2"), STATUS_N_NoSuchSOPInstance);
    EXPECT_EQ(remove("1.1.1", "1"), 0);
    archive.Restart();
    EXPECT_FALSE(Get(archive, "1.1.1"));
    EXPECT_TRUE(Get(archive, "1.1.2"));
}

TEST(PrivateServices, LogInAndAnswerPolicies) {
    PracticeArchive archive({.orders = {R"(account anna secret "Modify Images=Y" Expert=N)", "account bert secret2"}});
    Requester requester(archive, PrivateClass(13));
    const auto logIn = [&](const char* user, const char* password) {
        return requester.Act(1, "", {{FirstParameter, user}, {SecondParameter, password}}).status;
    };
    const auto ask = [&](const char* policy) {
        return ValueOf(*requester.Act(3, "", {{FirstParameter, policy}}).data, FirstParameter);
    };
    EXPECT_EQ(ask("Modify Images"), "N");
    EXPECT_EQ(logIn("anna", "secret2"), STATUS_N_Refused_NotAuthorized);
    EXPECT_EQ(logIn("anna", "secret"), 0);
    EXPECT_EQ(ask("Modify Images"), "Y");
    EXPECT_EQ(ask("Expert"), "N");
    EXPECT_EQ(ask("Delete Images"), ""); // the account says nothing of it
    EXPECT_THAT(archive.Order("seen"),
                testing::AllOf(testing::HasSubstr("anna"), testing::Not(testing::HasSubstr("=secret"))));
}

TEST(PrivateServices, EditStudiesAndImages) {
    const PracticeArchive archive(Holding({"1.1.1", "1.1.2", "2.1.1"}));
    Requester requester(archive, PrivateClass(8));
    const auto study = requester.Act(0, "", {{DCM_StudyInstanceUID, "1"}, {DCM_AccessionNumber, "A7"}});
    EXPECT_EQ(study.status, pending);
    EXPECT_EQ(WaitForChange(archive, study.instance), finished);
    const auto images = requester.Act(9, "", {{DCM_SOPInstanceUID, "1.1.2\\2.1.1\\"}, {DCM_ImageComments, "both"}});
    EXPECT_EQ(WaitForChange(archive, images.instance), finished);

    const auto values = [&](const char* uid) {
        const auto data = Get(archive, uid);
        return ValueOf(*data, DCM_AccessionNumber) + "," + ValueOf(*data, DCM_ImageComments);
    };
    EXPECT_EQ(values("1.1.1"), "A7,");
    EXPECT_EQ(values("1.1.2"), "A7,both");
    EXPECT_EQ(values("2.1.1"), ",both");
    EXPECT_EQ(requester.Act(0, "", {{DCM_StudyInstanceUID, "9"}, {DCM_AccessionNumber, "A7"}}).status, studyNotFound);
    EXPECT_EQ(requester.Act(3, "1.2.3").status, STATUS_N_NoSuchSOPInstance); // no such change
}

TEST(PrivateServices, MoveImagesToAnotherStudyInSeveralRequests) {
    const PracticeArchive archive(Holding({"1.1.1", "1.1.2", "1.2.1", "2.1.1"}));
    Requester requester(archive, PrivateClass(8));
    const auto first = requester.Act(7, "", {{DCM_SOPInstanceUID, "1.1.1\\"}, {DCM_AccessionNumber, "A8"}});
    ASSERT_TRUE(first.data);
    const auto study = ValueOf(*first.data, DCM_StudyInstanceUID);
    EXPECT_EQ(WaitForChange(archive, first.instance), finished);

    const auto second = requester.Act(8, "", {{DCM_SOPInstanceUID, "1.1.2\\1.2.1\\"}, {DCM_StudyInstanceUID, study}});
    EXPECT_FALSE(second.data); // the workstation knows the study already, and would stumble over it
    EXPECT_EQ(WaitForChange(archive, second.instance), finished);

    const auto moved = Get(archive, "1.1.1");
    const auto sameSeries = Get(archive, "1.1.2");
    const auto otherSeries = Get(archive, "1.2.1");
    EXPECT_NE(study, "1");
    for (auto* image : {moved.get(), sameSeries.get(), otherSeries.get()}) {
        EXPECT_EQ(ValueOf(*image, DCM_StudyInstanceUID), study);
        EXPECT_EQ(ValueOf(*image, DCM_AccessionNumber), "A8");
    }
    EXPECT_NE(ValueOf(*moved, DCM_SeriesInstanceUID), "1.1");
    EXPECT_EQ(ValueOf(*moved, DCM_SeriesInstanceUID), ValueOf(*sameSeries, DCM_SeriesInstanceUID));
    EXPECT_NE(ValueOf(*moved, DCM_SeriesInstanceUID), ValueOf(*otherSeries, DCM_SeriesInstanceUID));
}

TEST(PrivateServices, TellHowFarAChangeIs) {
    const PracticeArchive archive(Holding({"1.1.1"}, {"fault progress pending 1"}));
    Requester requester(archive, PrivateClass(8));
    const auto change = requester.Act(0, "", {{DCM_StudyInstanceUID, "1"}, {DCM_AccessionNumber, "A7"}});
    const auto copied = [&](const Requester::Answer& answer) {
        DcmItem* step = nullptr;
        answer.data->findAndGetSequenceItem(DcmTagKey(0x2E15, 0x1083), step);
        return ValueOf(*step, DcmTagKey(0x2E15, 0x1084)) + " " + ValueOf(*step, DcmTagKey(0x2E15, 0x1086));
    };
    const auto first = requester.Act(3, change.instance);
    EXPECT_EQ(first.status, pending);
    EXPECT_THAT(copied(first), testing::AnyOf("COPY 0", "COPY 50"));
    EXPECT_EQ(WaitForChange(archive, change.instance), finished);
    EXPECT_EQ(copied(requester.Act(3, change.instance)), "COPY 100");
}

TEST(PrivateServices, RefusePrivateAttributesThatNobodyReserved) {
    PracticeArchive archive(Holding({"1.1.1"}));
    Requester requester(archive, PrivateClass(11));
    auto request = Attributes{{DCM_QueryRetrieveLevel, "STUDY"}, {DCM_StudyInstanceUID, "1"}};
    request[DcmTagKey(0x2E15, 0x1061)] = "Y";
    request[DcmTagKey(0x2E15, 0x0010)] = "SOMEBODY";
    EXPECT_EQ(requester.Act(0, "1", request).status, STATUS_N_InvalidArgumentValue);
}
