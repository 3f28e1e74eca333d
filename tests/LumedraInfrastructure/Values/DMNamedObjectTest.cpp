#include "LumedraInfrastructure/Values/DMNamedObject.h"

#include <gtest/gtest.h>

TEST(DMNamedObject, KeepsItsKeyWhenItIsAssignedAnother) {
    DMNamedObject to("to"), from("from");
    to.SetPersistentKey("Key\\0");
    from.SetReadOnly(true);
    to = from;
    EXPECT_TRUE(to.HasName("from"));
    EXPECT_FALSE(to.HasName("From"));
    EXPECT_TRUE(to.IsReadOnly());
    EXPECT_EQ(to.GetPersistentKey(), "Key\\0");
    EXPECT_EQ(DMNamedObject(to).GetPersistentKey(), "Key\\0");
}
