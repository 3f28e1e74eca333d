#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateDataVisitor.h"

#include <gtest/gtest.h>

namespace {

struct Collector : DMOrthoTemplateDataVisitor {
    void Visit(const DMOrthoTemplateData& data) override { visited.push_back(data.GetId()); }
    std::vector<DMOrthoTemplateDataId> visited;
};

} // namespace

TEST(DMOrthoTemplateManager, TemplatesAreKeptOnceAndInOrder) {
    using enum OrthoComponentType;
    constexpr auto left = OrthoSide::Left, right = OrthoSide::Right;
    constexpr auto ap = OrthoImageOrientation::AP, lateral = OrthoImageOrientation::Lateral;
    const std::vector<DMOrthoTemplateDataId> inOrder{
        {"cup", "X200", Cup, left, ap},   {"cup5", "A", Cup, left, ap},     {"cup5", "X200", Cup, left, lateral},
        {"cup5", "X200", Cup, right, ap}, {"cup5", "X200", Stem, left, ap}, {"cup5", "x200", Cup, left, ap},
    };
    DMOrthoTemplateManager manager;
    for (const auto index : {3U, 0U, 5U, 1U, 4U, 2U})
        EXPECT_TRUE(manager.AddTemplate(std::make_unique<DMOrthoTemplateData>(inOrder[index])));
    const auto* first = manager.FindTemplate(inOrder[2]);
    EXPECT_FALSE(manager.AddTemplate(std::make_unique<DMOrthoTemplateData>(inOrder[2])));
    EXPECT_EQ(manager.FindTemplate(inOrder[2]), first);
    EXPECT_EQ(manager.FindTemplate({}), nullptr);
    EXPECT_THROW(manager.AddTemplate(nullptr), DMException);

    Collector collector;
    manager.Accept(collector);
    EXPECT_EQ(collector.visited, inOrder);
}
