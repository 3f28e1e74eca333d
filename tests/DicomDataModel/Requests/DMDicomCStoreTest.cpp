#include "DicomDataModel/Requests/DMDicomCStore.h"

#include "DicomDataModel/CommandTest.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomAssociation.h"
#include "Support/Failures.h"
#include "samples/SampleStudies.h"

#include <gmock/gmock.h>

namespace {

class DMDicomCStoreTest : public CommandTest {};

} // namespace

TEST_F(DMDicomCStoreTest, WhatWasStoredCanBeFound) {
    const auto image = GetImage(images[0], 1); // compressed on its way, so that its pixel data has been replaced
    image->SetValue(tag::SOPInstanceUID, "1.2.3");
    EXPECT_EQ(Store(*image, true), 1);
    const auto stored = GetImage("1.2.3");
    ASSERT_NE(stored, nullptr);
    EXPECT_TRUE(std::ranges::equal(stored->GetPixelData(), image->GetPixelData()));
    EXPECT_EQ(archive.WaitForSeen("end").at(0)["how"], "released");
}

TEST_F(DMDicomCStoreTest, WithoutAnAnswerNobodyKnowsWhetherItIsStored) {
    class Hasty : public DMDicomCStore {
    public:
        explicit Hasty(DMDicomConnection& connection) : DMDicomCStore(connection, Kind::Store) {
            waitTimeout = std::chrono::milliseconds(5);
        }
    };
    const auto image = GetImage(images[0]);
    std::string sopClassUid;
    image->FindString(tag::SOPClassUID, sopClassUid);
    archive.Order("fault store silence");
    DMDicomAssociation association(archive.Address(), DicomService::Store, archive.AeTitle(),
                                   DicomConnectionType::Archive, 0);
    association.Connect(sopClassUid);
    try {
        Hasty(association).CStore(*image, true);
        ADD_FAILURE();
    } catch (const DMException& exception) {
        EXPECT_THAT(exception.GetDescription(), testing::HasSubstr("may have done"));
    }
}

TEST_F(DMDicomCStoreTest, WhatCannotBeSentIsNotTriedForEver) {
    const auto file = test::SandboxFolder() / "compressed.dcm";
    samples::Save(*samples::CtThorax({.matrix = 16, .images = 1}).back()(), file, samples::Encoding::Jpeg2000Lossless);
    DMDataset image(file);
    EXPECT_EQ(test::ErrorOf([&] { Store(image); }), DMDicomErrorCode::COMMAND_FAILED);
    EXPECT_TRUE(archive.Seen("request").empty());
}
