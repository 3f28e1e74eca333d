#include "LumedraInfrastructure/Values/DMVectorManager.h"

#include "Support/Failures.h"

#include <functional>
#include <gtest/gtest.h>

namespace {} // namespace

TEST(DMVectorManager, OwnsWhatIsAddedUntilItIsRemoved) {
    DMVectorManager<std::shared_ptr<int>> manager;
    const auto watched = std::make_shared<int>(7);
    EXPECT_EQ(manager.Add(std::make_unique<std::shared_ptr<int>>(watched)), 0);
    EXPECT_EQ(manager.Add(std::make_unique<std::shared_ptr<int>>(watched)), 1);
    EXPECT_EQ(watched.use_count(), 3);

    const auto* second = manager[1];
    manager.Remove(manager[0]);
    EXPECT_EQ(manager[0], second);
    EXPECT_EQ(watched.use_count(), 2);

    manager.RemoveAll();
    EXPECT_EQ(manager.GetCount(), 0);
    EXPECT_EQ(watched.use_count(), 1);
}

TEST(DMVectorManager, RefusesNullStrangersAndWhatItHasAlready) {
    DMVectorManager<int> manager;
    manager.Add(std::make_unique<int>(1));
    int stranger = 1;

    EXPECT_EQ(test::FailureOf([&] { manager.Add(nullptr); }), "Input parameter is 0.\n");
    EXPECT_EQ(test::FailureOf([&] { manager.Add(std::unique_ptr<int>(manager[0])); }), "Object already added.\n");
    EXPECT_EQ(test::FailureOf([&] { manager.Remove(nullptr); }), "Input parameter is 0.\n");
    EXPECT_EQ(test::FailureOf([&] { manager.Remove(&stranger); }), "Object is not part of the vector manager.\n");
    EXPECT_EQ(test::FailureOf([&] { manager[1]; }), "Index is out of range.\n");
    EXPECT_EQ(manager.GetCount(), 1);
    EXPECT_EQ(*manager[0], 1);
}
