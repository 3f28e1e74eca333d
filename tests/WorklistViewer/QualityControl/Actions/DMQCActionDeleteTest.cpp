#include "WorklistViewer/QualityControl/Actions/DMQCActionDelete.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"
#include "Support/Failures.h"
#include "WorklistViewer/QualityControl/DialogSteps.h"
#include "WorklistViewer/QualityControl/Dialogs/DMConfirmDeleteDialog.h"
#include "WorklistViewer/QualityControl/QualityControlTest.h"

#include <dcmtk/dcmdata/dctk.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

namespace {

class DMQCActionDeleteTest : public QualityControlTest {
protected:
    std::vector<std::string> GetImagesLeft() const {
        return AskArchive("IMAGE", {tag::PatientID, tag::SOPInstanceUID});
    }
};

} // namespace

TEST_F(DMQCActionDeleteTest, SelectedImagesGoAndAllOthersStay) {
    const auto before = GetImagesLeft();
    const auto images = GetImages("A1");
    DMQCActionDelete action("", location, {images[0], images[2]});
    EXPECT_FALSE(action.IsAllowed(false));
    EXPECT_TRUE(action.IsValid());
    EXPECT_THAT(action.PrepareImageList(), ElementsAre(images[0], images[2]));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_EQ(action.GetFailedTransactionCount(), 0);
    EXPECT_EQ(action.GetTransactionId(), "QC-ResponseID: Delete image");
    const auto left = GetImagesLeft();
    EXPECT_THAT(left, SizeIs(before.size() - 2));
    for (const auto* image : {images[0], images[2]})
        EXPECT_THAT(left, testing::Not(testing::Contains(HasSubstr(GetStoredValue(*image, tag::SOPInstanceUID)))));
}

TEST_F(DMQCActionDeleteTest, WhoHasMarkedAFrameOfAClipReadsThatAllItsFramesGo) {
    const auto clip =
        CreateTreeElement(std::make_unique<DMDataset>(samples::Ultrasound({.matrix = 64, .images = 5}).front()()));
    DMQCActionDelete action("", location, {clip.get()});
    const DMConfirmDeleteDialog dialog(action, "");
    EXPECT_THAT(platform::GetControlText(*dialog.Control(quality_control::commandText)),
                HasSubstr("1 image with 5 frames in 1 series of 1 study will be deleted"));
}

TEST_F(DMQCActionDeleteTest, APatientGoesWithAllStudies) {
    DMQCActionDelete action("", location, *GetImages("A1").front(), level::Patient);
    EXPECT_EQ(action.GetHint(), platform::LoadString(20047));
    EXPECT_THAT(action.PrepareImageList(), SizeIs(6)); // of both studies
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID}), ElementsAre("B1"));
}

TEST_F(DMQCActionDeleteTest, AnImageThatIsStillThereCountsAsFailed) {
    const auto images = GetImages("A1");
    const auto count = GetImagesLeft().size();
    DMQCActionDelete action("", location, images);
    archive.Order("fault delete status 0x0110 after 1 times 1");
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_EQ(action.GetFailedTransactionCount(), 1);
    EXPECT_THAT(GetImagesLeft(), SizeIs(count - images.size() + 1));
}

TEST_F(DMQCActionDeleteTest, WhatNobodyHasVerifiedIsNotCalledDeleted) {
    DMQCActionDelete action("", location, GetImages("A1"));
    archive.Order("fault find status 0xA700 after 2"); // an answer without images is asked for twice
    EXPECT_THAT(test::FailureOf([&] { CarryOut(action); }), HasSubstr("The QC action will be canceled."));
    EXPECT_EQ(action.GetFailedTransactionCount(), 3);
    EXPECT_EQ(action.GetTransactionCount(), 0);
}
