#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Hanging/DMHangingProtocolMetaModel.h"
#include "StudyDataModel/Looks/DMDicomOverlayMetaModel.h"
#include "StudyDataModel/Searches/WorklistTags.h"
#include "StudyDataModel/Sorting/DMImageSortingMetaModel.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <gtest/gtest.h>

namespace {

using Tags = std::vector<std::uint32_t>;

Tags TagsOf(const std::vector<const DMDicomTag*>& definitions) {
    Tags tags;
    for (const auto* definition : definitions)
        tags.push_back(definition->tag);
    return tags;
}

} // namespace

TEST(DMPACSMetaModel, EachLevelAsksForAndShowsItsAttributes) {
    struct Case {
        int level;
        std::size_t all, askedFor, shown;
        std::uint32_t uniqueKey;
        int childLevel;
    };
    const Case cases[] = {
        {level::Patient, 11, 11, 10, tag::PatientID, level::Study},
        {level::Study, 20, 19, 18, tag::StudyInstanceUID, level::Series},
        {level::Series, 17, 11, 6, tag::SeriesInstanceUID, level::Image},
        {level::Image, 52, 12, 9, tag::SOPInstanceUID, level::Image},
    };
    const auto& model = DMPACSMetaModel::GetInstance();
    for (const auto& [level, all, askedFor, shown, uniqueKey, childLevel] : cases) {
        SCOPED_TRACE(level);
        EXPECT_EQ(model.GetTagTable(level).size(), all);
        EXPECT_EQ(model.GetTags(level).size(), all); // none of them is there twice
        EXPECT_EQ(model.GetTagsByQueryUsage(level, 0).size(), askedFor);
        EXPECT_EQ(model.GetDisplayTags(level).size(), shown);
        EXPECT_EQ(model.GetUniqueKeyTag(level), uniqueKey);
        EXPECT_EQ(model.GetChildLevel(level), childLevel);
    }
    EXPECT_EQ(model.GetChildLevel(level::WorkList), level::Patient);
    EXPECT_EQ(model.GetChildLevel(0), level::Image);
    EXPECT_THROW(model.GetUniqueKeyTag(level::WorkList), DMException);
    EXPECT_THROW(model.GetTagTable(1), DMException);
    EXPECT_EQ(model.GetTagName(tag::Diagnosed), "Diagnosed");
    EXPECT_EQ(model.FindTagDefinition(tag::ScheduledProcedureStepSequence), nullptr);
}

TEST(DMPACSMetaModel, HangingProtocolsUseSomeAttributes) {
    const auto& model = DMPACSMetaModel::GetInstance();
    EXPECT_EQ(TagsOf(model.GetHangingProtocolTags(false)),
              (Tags{tag::StudyDescription, tag::RequestedProcedureDescription, tag::StudyComments, tag::Modality,
                    tag::StationName, tag::BodyPartExamined}));
    EXPECT_EQ(std::ranges::count(TagsOf(model.GetHangingProtocolTags(true)), tag::ImagePlane), 2);

    const auto displayTags = TagsOf(DMHangingProtocolMetaModel::GetInstance().GetAllTagDefinitions());
    EXPECT_EQ(displayTags.size(), 29U);
    EXPECT_EQ(displayTags.front(), tag::ImageType);
    EXPECT_EQ(std::ranges::count(displayTags, tag::ImagePlane), 1);
}

TEST(DMDicomOverlayMetaModel, KnowsWhatIsShownWithDecimals) {
    const auto tags = DMDicomOverlayMetaModel::GetInstance().GetDisplayTags(level::WorkList);
    EXPECT_EQ(tags.size(), 66U);
    EXPECT_EQ(tags.front(), tag::StudyDate);
    EXPECT_EQ(tags.back(), tag::Polarity);

    EXPECT_TRUE(IsDecimalOverlayTag(tag::SliceThickness));
    for (const auto tag : {tag::WindowCenter, tag::WindowWidth, tag::EchoTime, tag::PatientBirthDate})
        EXPECT_FALSE(IsDecimalOverlayTag(tag)) << std::hex << tag;
    EXPECT_THROW(IsDecimalOverlayTag(tag::Rows), DMException);
}

TEST(DMImageSortingMetaModel, GivesCopiesOfItsDefinitions) {
    const auto& model = DMImageSortingMetaModel::GetInstance();
    EXPECT_EQ(model.CreateTagDefinition(tag::InstanceNumber)->valueRepresentation, DMValueRepresentation::IS);
    EXPECT_FALSE(model.CreateTagDefinition(tag::PatientName));
}

TEST(WorklistTags, TranslatesBetweenStudiesAndScheduledSteps) {
    const std::pair<std::uint32_t, std::uint32_t> counterparts[] = {
        {tag::StudyDate, tag::ScheduledProcedureStepStartDate},
        {tag::StudyTime, tag::ScheduledProcedureStepStartTime},
        {tag::StudyDescription, tag::ScheduledProcedureStepDescription},
        {tag::PatientName, tag::PatientName},
    };
    for (const auto& [study, worklist] : counterparts) {
        EXPECT_EQ(ToWorklistTag(study), worklist);
        EXPECT_EQ(FromWorklistTag(worklist), study);
        EXPECT_EQ(FromWorklistTag(study), study);
    }
    EXPECT_TRUE(IsScheduledProcedureStepTag(tag::Modality));
    EXPECT_TRUE(IsScheduledProcedureStepTag(tag::ScheduledProcedureStepStartDate));
    EXPECT_FALSE(IsScheduledProcedureStepTag(tag::StudyDate));
}
