#include "LumedraInfrastructure/DMNamedObject.h"

#include <gtest/gtest.h>

TEST(DMNamedObject, EachReferenceCounts) {
    DMNamedObject target;
    {
        DMNamedObject object("object");
        object.AddReference(&target);
        object.AddReference(&target);
        object.AddReference(nullptr);
        EXPECT_EQ(target.GetUseCount(), 2);

        object.RemoveReference(&target);
        object.RemoveReference(&object);
        EXPECT_EQ(target.GetUseCount(), 1);
    }
    EXPECT_EQ(target.GetUseCount(), 0);
}

TEST(DMNamedObject, AssignmentExchangesReferencesAndKeepsKeyAndCount) {
    DMNamedObject oldTarget, newTarget;
    DMNamedObject to("to"), from("from");
    to.AddReference(&oldTarget);
    to.SetPersistentKey("Key\\0");
    to.AddRef();
    from.AddReference(&newTarget);
    from.SetReadOnly(true);

    to = from;
    to = *&to;

    EXPECT_TRUE(to.HasName("from"));
    EXPECT_FALSE(to.HasName("From"));
    EXPECT_TRUE(to.IsReadOnly());
    EXPECT_EQ(to.GetPersistentKey(), "Key\\0");
    EXPECT_EQ(to.GetUseCount(), 1);
    EXPECT_EQ(oldTarget.GetUseCount(), 0);
    EXPECT_EQ(newTarget.GetUseCount(), 2);
}

TEST(DMNamedObject, CopyBeginsWithTheSameCountKeyAndReferences) {
    DMNamedObject target, object("name");
    object.AddReference(&target);
    object.SetPersistentKey("Key");
    object.AddRef();

    DMNamedObject copy(object);
    copy.AddRef();

    EXPECT_EQ(copy.GetUseCount(), 2);
    EXPECT_EQ(object.GetUseCount(), 1);
    EXPECT_EQ(copy.GetPersistentKey(), "Key");
    EXPECT_EQ(target.GetUseCount(), 2);
}

TEST(DMNamedObject, TargetMayGoFirst) {
    auto target = std::make_unique<DMNamedObject>();
    DMNamedObject object;
    object.AddReference(target.get());
    target.reset();
    // The destructor of object must not touch the target: a sanitizer build would tell.
}
