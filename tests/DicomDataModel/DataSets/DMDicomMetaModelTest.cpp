#include "DicomDataModel/DataSets/DMDicomMetaModel.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <gtest/gtest.h>

namespace {

using VR = DMValueRepresentation;
using Tags = std::vector<std::uint32_t>;

const DMDicomTag seriesTable[] = {
    {tag::SeriesNumber, 3222, VR::IS, 1, 0, 1, 0},
    {tag::Modality, 3157, VR::CS, 0, 0, 1, 3},
    {tag::ImagePlane, 3141, VR::CS, 1, 2, 2, 2},
    {tag::Modality, 3222, VR::LO, 1, 2, 2, 0}, // the first one counts
};
const DMDicomTag imageTable[] = {
    {tag::ImagePlane, 3141, VR::CS, 1, 2, 2, 2},
    {tag::InstanceNumber, 3143, VR::IS, 1, 0, 1, 0},
    {0x2E151234, 3143, VR::DS, 1, 0, 2, 0},
};

class Model : public DMDicomMetaModel {
public:
    Model() {
        AddLevel(level::Series, "Series", seriesTable);
        AddLevel(level::Image, "Image", imageTable);
        AddLevel(level::Image, "Other", seriesTable); // the level is there already
        RegisterDictionaryEntries();
    }
};

} // namespace

TEST(DMDicomMetaModel, ListsBeginWithTheLowestLevelAndTag) {
    const Model model;
    EXPECT_EQ(model.GetLevelNames(), (std::map<int, std::string>{{2, "Image"}, {3, "Series"}}));
    EXPECT_EQ(model.GetTags(level::Series), (Tags{tag::Modality, tag::SeriesNumber, tag::ImagePlane}));
    EXPECT_EQ(model.GetDisplayTags(level::WorkList), (Tags{tag::InstanceNumber, tag::Modality, tag::SeriesNumber}));
    EXPECT_EQ(model.GetTagsByQueryUsage(level::Image, 0), (Tags{tag::InstanceNumber, 0x2E151234}));
    EXPECT_EQ(model.GetTags(level::Patient), Tags{});
}

TEST(DMDicomMetaModel, TagsAreFoundAtTheLowestLevel) {
    const Model model;
    EXPECT_EQ(model.FindLevelOfTag(tag::ImagePlane), level::Image);
    EXPECT_EQ(model.FindLevelOfTag(tag::PatientID), std::nullopt);
    EXPECT_EQ(model.GetTagName(tag::InstanceNumber), "InstanceNumber");
    EXPECT_EQ(model.GetTagName(tag::PatientID), std::nullopt);
    EXPECT_EQ(model.GetTagValueRepresentation(tag::Modality), VR::CS);
    EXPECT_THROW(model.GetTagValueRepresentation(tag::PatientID), DMException);
    EXPECT_EQ(DMDicomDictionary::GetValueRepresentation(0x2E151234), VR::DS); // became known to the dictionary
}
