#include "Platform/Texts/CutText.h"

#include <gtest/gtest.h>

TEST(CutText, EndsBetweenCharacters) {
    struct Case {
        const char* text;
        std::size_t bytes;
        const char* cut;
    };
    for (const auto& [text, bytes, cut] :
         {Case{"abc", 3, "abc"}, Case{"abc", 2, "ab"}, Case{"aü", 2, "a"}, Case{"aüb", 3, "aü"}, Case{"山田", 5, "山"},
          Case{"山", 2, ""}, Case{"", 0, ""}})
        EXPECT_EQ(platform::CutText(text, bytes), cut) << text << ' ' << bytes;
}
