#include "DicomDataModel/Requests/DMDicomModify.h"

#include "DicomDataModel/CommandTest.h"
#include "DicomDataModel/DataSets/DicomTags.h"

#include <dcmtk/dcmdata/dctk.h>

namespace {

constexpr int editImages = 9, askForProgress = 3, editStudy = 0; // action types of the archive
constexpr int pending = 525, studyNotFound = 513, modificationFailed = 515;

class DMDicomModifyTest : public CommandTest {
protected:
    DMDicomModifyTest() { Connect(facade, Kind::Modify); }

    DMDicomCommandFacade facade;
    std::string transaction = "of before";
    std::unique_ptr<DMDataset> response;
};

} // namespace

TEST_F(DMDicomModifyTest, FollowsATransactionToItsEnd) {
    archive.Order("fault progress pending 2 times 3");
    DMDataset request;
    request.SetValue(tag::SOPInstanceUID, images[0]);
    request.SetValue(tag::SeriesDescription, "Changed");
    EXPECT_EQ(facade.Modify(editImages, &request, transaction, response), pending);
    EXPECT_NE(transaction, "");

    int status = pending;
    EXPECT_TRUE(WaitUntil([&] {
        status = facade.ModifyProgress(askForProgress, transaction, response);
        DMDataset step;
        EXPECT_TRUE(response && response->GetSequenceItem(tag::FeedbackSequence, 0, step) == DMBasicErrorCode::SUCCESS);
        return status != pending;
    }));
    EXPECT_EQ(status, 0);
    std::string description;
    GetImage(images[0])->FindString(tag::SeriesDescription, description);
    EXPECT_EQ(description, "Changed");
}

TEST_F(DMDicomModifyTest, FailuresAreAnswersWithNothingElse) {
    DMDataset request;
    request.SetValue(tag::StudyInstanceUID, "1.2.3");
    EXPECT_EQ(facade.Modify(editStudy, &request, transaction, response), studyNotFound);
    EXPECT_EQ(transaction, "");
    EXPECT_EQ(response, nullptr);
    EXPECT_NE(facade.ModifyProgress(askForProgress, "1.2.3", response), 0);
    EXPECT_EQ(response, nullptr);
    EXPECT_EQ(archive.Seen("association").size(), 1u);
}

TEST_F(DMDicomModifyTest, WhatComesWithAFailureDoesNotSpoilTheNextAnswer) {
    const auto image = GetImage(images[0]);
    image->GetDcmDataset()->putAndInsertString(DCM_SpecificCharacterSet, "UNKNOWN"); // so the name cannot be changed
    Store(*image);
    DMDataset request;
    request.SetValue(tag::SOPInstanceUID, images[0]);
    request.SetValue(tag::PatientName, "M\xC3\xBCller");
    EXPECT_EQ(facade.Modify(editImages, &request, transaction, response), pending);
    int status = pending;
    EXPECT_TRUE(WaitUntil([&] {
        status = facade.ModifyProgress(askForProgress, transaction, response);
        return status != pending;
    }));
    EXPECT_EQ(status, modificationFailed); // and the steps it has taken
    EXPECT_EQ(response, nullptr);
    EXPECT_EQ(facade.ModifyProgress(askForProgress, transaction, response), modificationFailed);
}
