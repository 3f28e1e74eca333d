#include "DicomDataModel/Requests/DMDicomNAction.h"

#include "DicomDataModel/CommandTest.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Requests/DMDicomModify.h"
#include "Support/Failures.h"

#include <dcmtk/dcmdata/dctk.h>

namespace {

using namespace std::chrono_literals;

class DMDicomNActionTest : public CommandTest {
protected:
    // With pixels that fill all bits of the stored ones.
    void StoreImage(const std::string& uid, std::uint16_t bitsStored, bool isSigned) {
        constexpr std::uint16_t size = 64;
        DMDataset image;
        for (const auto& [tag, value] : {std::pair(tag::SOPClassUID, std::string(UID_CTImageStorage)),
                                         {tag::SOPInstanceUID, uid},
                                         {tag::SeriesInstanceUID, "1.2"},
                                         {tag::StudyInstanceUID, "1"},
                                         {tag::PhotometricInterpretation, "MONOCHROME2"}})
            image.SetValue(tag, value);
        for (const auto& [tag, value] : {std::pair(tag::Rows, size),
                                         {tag::Columns, size},
                                         {tag::SamplesPerPixel, 1},
                                         {tag::BitsAllocated, 16},
                                         {tag::BitsStored, bitsStored},
                                         {tag::HighBit, bitsStored - 1},
                                         {tag::PixelRepresentation, isSigned}})
            image.SetUint16(tag, value);
        const int range = 1 << bitsStored, lowest = isSigned ? -range / 2 : 0;
        std::vector<std::uint16_t> pixels(size * size);
        for (std::size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = static_cast<std::uint16_t>(lowest + i * range / pixels.size());
        image.GetDcmDataset()->putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size());
        Store(image);
    }
};

// Does not wait as long as people do.
template <class Command>
class Hasty : public Command {
public:
    Hasty(DMDicomConnection& connection, DicomCommandKind kind) : Command(connection, kind) {
        this->waitTimeout = 5ms;
        this->waitGrowth = 50ms;
    }
    std::chrono::milliseconds GetWaitTimeout() const { return this->waitTimeout; }
};

} // namespace

TEST_F(DMDicomNActionTest, ImagesComeWithNativePixelsHoweverTheyAreSent) {
    StoreImage("1.2.1", 16, false);
    StoreImage("1.2.2", 12, true);
    for (const std::string uid : {"1.2.1", "1.2.2"}) {
        const auto plain = GetImage(uid, 0);
        DMDicomCommandFacade facade;
        Connect(facade, Kind::GetImage, 2, UID_CTImageStorage);
        DMDataset request;
        request.SetValue(tag::LossyImageCompressionRatio, "1.0");
        const auto compressed = facade.NAction(uid, &request);
        ASSERT_TRUE(plain && compressed);
        EXPECT_EQ(plain->GetPixelData().size(), 64u * 64);
        EXPECT_TRUE(std::ranges::equal(plain->GetPixelData(), compressed->GetPixelData())) << uid;
    }
    EXPECT_TRUE(std::ranges::any_of(archive.Seen("context"), [](const auto& context) {
        return context["accepted"] == UID_JPEG2000LosslessOnlyTransferSyntax;
    }));
}

TEST_F(DMDicomNActionTest, TellsOfflineImagesFromUnknownOnes) {
    archive.Order("offline " + images[0] + " 12");
    EXPECT_EQ(test::ErrorOf([&] { GetImage(images[0]); }), DMDicomErrorCode::IMAGE_OFFLINE);
    EXPECT_EQ(test::ErrorOf([&] { GetImage("1.2.3"); }), DMBasicErrorCode::FUNCTION_FAILED);
}

TEST_F(DMDicomNActionTest, AnotherImageIsNotTakenForTheOneAskedFor) {
    archive.Order("fault image wrong-instance times 1");
    EXPECT_EQ(test::ErrorOf([&] { GetImage(images[0]); }), DMDicomErrorCode::COMMAND_FAILED);
}

TEST_F(DMDicomNActionTest, WaitsLongerEachTimeAndThenAsksAgainForImagesOnly) {
    const auto connect = [&](DicomService service) {
        auto association = std::make_unique<DMDicomAssociation>(archive.Address(), service, archive.AeTitle(),
                                                                DicomConnectionType::Archive, 0);
        association->Connect();
        archive.Order("fault any silence times 1");
        archive.Order("forget");
        return association;
    };
    const auto imageGetter = connect(DicomService::GetImage);
    Hasty<DMDicomNAction> get(*imageGetter, Kind::GetImage);
    EXPECT_NE(get.NAction(images[0], nullptr), nullptr);
    EXPECT_EQ(get.GetWaitTimeout(), 205ms);
    EXPECT_EQ(archive.Seen("request").size(), 2u);

    const auto action = connect(DicomService::Action);
    EXPECT_EQ(test::ErrorOf([&] { Hasty<DMDicomNAction>(*action, Kind::Delete).NAction(images[0], nullptr); }),
              DMDicomErrorCode::ARCHIVE_TIMEOUT);
    EXPECT_EQ(archive.Seen("request").size(), 1u);

    const auto modify = connect(DicomService::Modify);
    std::unique_ptr<DMDataset> response;
    EXPECT_EQ(test::ErrorOf([&] { Hasty<DMDicomModify>(*modify, Kind::Modify).ModifyProgress(3, "1.2.3", response); }),
              DMDicomErrorCode::ARCHIVE_TIMEOUT);
    EXPECT_EQ(archive.Seen("request").size(), 1u);
}

TEST_F(DMDicomNActionTest, RefusesOtherKinds) {
    DMDicomAssociation association(archive.Address(), DicomService::Action, "ARCHIVE", DicomConnectionType::Archive, 0);
    association.Connect();
    EXPECT_EQ(test::ErrorOf([&] { DMDicomNAction(association, Kind::Move).NAction("1", nullptr); }),
              DMDicomErrorCode::ILLEGAL_CALL);
    EXPECT_TRUE(archive.Seen("request").empty());
}
