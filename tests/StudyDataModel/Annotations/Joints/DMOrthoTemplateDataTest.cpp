#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateData.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateDataVisitor.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateFinder.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"

#include <gtest/gtest.h>

namespace {

constexpr auto left = OrthoSide::Left, right = OrthoSide::Right;
constexpr auto ap = OrthoImageOrientation::AP, lateral = OrthoImageOrientation::Lateral;
constexpr auto cup = OrthoComponentType::Cup, stem = OrthoComponentType::Stem;
constexpr auto femur = OrthoComponentType::Femur, tibia = OrthoComponentType::Tibia;

struct Collector : DMOrthoTemplateDataVisitor {
    void Visit(const DMOrthoTemplateData& data) override { visited += data.GetId().ToString() + " "; }
    std::string visited;
};

} // namespace

TEST(DMOrthoTemplateDataId, SurvivesAsText) {
    for (const DMOrthoTemplateDataId& id : {DMOrthoTemplateDataId{"cup52", "X200", cup, left, ap},
                                            {"", "", stem, right, lateral},
                                            {"a b", "Müller®", femur, left, lateral},
                                            {"t", "K", tibia, right, ap},
                                            {}})
        EXPECT_EQ(DMOrthoTemplateDataId::FromString(id.ToString()), id) << id.ToString();
    EXPECT_EQ((DMOrthoTemplateDataId{"cup52", "X200", cup, left, ap}).ToString(), "X200,c,l,a,cup52");

    for (const char* text :
         {"X200,c,l,a", "X200,c,l,a,cup52,x", "X200,C,l,a,cup52", "X200,c,x,a,cup52", "X200,c,l,,cup52"})
        EXPECT_EQ(DMOrthoTemplateDataId::FromString(text), std::nullopt) << text;
    EXPECT_THROW((DMOrthoTemplateDataId{"cup52", "X200", cup, left}).ToString(), DMException);
}

TEST(DMOrthoTemplateDataId, IsDescribedToTheUser) {
    EXPECT_EQ((DMOrthoTemplateDataId{"f1", "K", femur, right, lateral}).Describe(),
              "    Device name: K\n    Component type: Femur\n    Side: Right\n    Image orientation: Lateral\n"
              "    File name: f1\n");
}

TEST(DMOrthoTemplateFinder, PicksByTheCriteriaThatAreSet) {
    DMOrthoTemplateManager manager;
    for (const DMOrthoTemplateDataId& id : {DMOrthoTemplateDataId{"1", "X200", cup, left, ap},
                                            {"2", "x200", stem, left, lateral},
                                            {"3", "X200", femur, right, ap},
                                            {"4", "X200", tibia, left, ap}})
        manager.AddTemplate(std::make_unique<DMOrthoTemplateData>(id));
    const auto find = [&](const DMOrthoTemplateFinder& finder) {
        Collector collector;
        finder.Find(manager, collector);
        return collector.visited;
    };
    EXPECT_EQ(find({}), "X200,c,l,a,1 x200,s,l,l,2 X200,f,r,a,3 X200,t,l,a,4 ");
    EXPECT_EQ(find({.deviceName = "X200"}), "X200,c,l,a,1 X200,f,r,a,3 X200,t,l,a,4 ");
    EXPECT_EQ(find({.arthroplastyType = OrthoArthroplastyType::Hip}), "X200,c,l,a,1 x200,s,l,l,2 ");
    EXPECT_EQ(find({.arthroplastyType = OrthoArthroplastyType::Knee, .side = left}), "X200,t,l,a,4 ");
    EXPECT_EQ(find({.imageOrientation = lateral}), "x200,s,l,l,2 ");
}
