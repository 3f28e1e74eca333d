#include "Platform/Windows/WeakPointer.h"

#include <gtest/gtest.h>

TEST(WeakPointer, KnowsWhenItsObjectIsGone) {
    using Pointer = platform::WeakPointer<platform::WeakTarget>;
    EXPECT_EQ(Pointer().Get(), nullptr);
    EXPECT_EQ(Pointer(nullptr).Get(), nullptr);
    auto object = std::make_unique<platform::WeakTarget>();
    const Pointer pointer(object.get()), second(pointer);
    auto copy = *object;
    copy = *object;
    EXPECT_EQ(second.Get(), object.get());
    object.reset();
    EXPECT_EQ(pointer.Get(), nullptr) << "though its copy still exists";
    EXPECT_EQ(second.Get(), nullptr);
}
