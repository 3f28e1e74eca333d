#include "StudyDataModel/WorkList/CreateTreeElement.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMImage.h"

#include <gtest/gtest.h>

TEST(CreateTreeElement, ElementsHaveWhatListsShow) {
    auto dataset = std::make_unique<DMDataset>();
    dataset->SetValue(tag::PatientID, "A17");
    dataset->SetValue(tag::StudyInstanceUID, "1.2.3");
    dataset->SetValue(tag::StudyDescription, "CT thorax");
    dataset->SetValue(tag::SOPInstanceUID, "1.2.3.4");

    const auto study = CreateTreeElement(*dataset, level::Study);
    EXPECT_EQ(study->GetAttributeValue(tag::StudyDescription), "CT thorax");
    EXPECT_EQ(study->GetAttributeValue(tag::AccessionNumber), "");
    EXPECT_FALSE(study->HasAttribute(tag::StudyInstanceUID)); // not shown
    EXPECT_THROW(CreateTreeElement(*dataset, level::WorkList), DMException);

    const auto* content = dataset.get();
    const auto image = CreateTreeElement(std::move(dataset));
    EXPECT_EQ(image->GetDataset(), content);
    EXPECT_EQ(image->GetAttributes().at(tag::PatientID).GetValue(), "A17");
    EXPECT_EQ(image->GetAttributes().at(tag::SOPInstanceUID).GetValue(), "1.2.3.4");
}
