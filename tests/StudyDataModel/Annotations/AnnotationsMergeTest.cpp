#include "StudyDataModel/Annotations/AnnotationsMerge.h"

#include <gtest/gtest.h>

TEST(AnnotationsMerge, TwoReadersKeepTheirMarks) {
    const struct {
        const char *what, *present, *written, *known, *former, *merged;
    } cases[] = {
        {"nobody else has stored", "N\r\nL 1\r\nQ 1", "N\r\nL 1\r\nL 2\r\nQ 1", "N\r\nL 1\r\nQ 1", "N\r\nL 1\r\nQ 1",
         "N\r\nL 1\r\nL 2\r\nQ 1\r\n~ me.7"},
        {"both have added", "N\r\nL 1\r\nL 3", "N\r\nL 1\r\nL 2", "N\r\nL 1", "N\r\nL 1",
         "N\r\nL 1\r\nL 2\r\nL 3\r\n~ me.7"},
        {"one has deleted, the other added", "N\r\nL 1\r\nL 3", "", "N\r\nL 1", "N\r\nL 1", "N\r\nL 3\r\n~ me.7"},
        {"the last one is deleted", "N\r\nL 1\r\n~ me.6", "", "N\r\nL 1", "N\r\nL 1", ""},
        {"the other has deleted it", "N\r\nL 3", "N\r\nL 1\r\nL 2", "N\r\nL 1", "N\r\nL 1",
         "N\r\nL 2\r\nL 3\r\n~ me.7"},
        {"another program has changed its record", "N\r\nQ 2", "N\r\nL 1\r\nQ 1", "N\r\nQ 1", "N\r\nQ 1",
         "N\r\nL 1\r\nQ 2\r\n~ me.7"},
        {"on two frames of a movie", "N\r\nL 1\r\n# 5 L 1", "N\r\nL 1\r\n# 6 L 1", "", "",
         "N\r\nL 1\r\n# 6 L 1\r\nL 1\r\n# 5 L 1\r\n~ me.7"},
        {"all names are kept", "N\r\n~ she.3 me.6 he.12", "N\r\nL 1", "", "", "N\r\nL 1\r\n~ she.3 he.12 me.7"},
    };
    for (const auto& [what, present, written, known, former, merged] : cases)
        EXPECT_EQ((AnnotationsMerge{{{"me.7", written}}, known, former}(present)), merged) << what;
    EXPECT_EQ((AnnotationsMerge{{{"me.7", "N\r\nL 1"}}, "L 1", ""}("N\r\nL 2\r\nL 1")), std::nullopt)
        << "the archive has it all";
}

// What is missing was deleted by others only if they have ever seen it.
TEST(AnnotationsMerge, WhatOthersHaveNeverSeenTheyHaveNotDeleted) {
    const struct {
        const char *what, *present, *merged;
    } cases[] = {
        {"neither change has arrived", "N\r\n~ she.3", "N\r\nL 1\r\nL 2\r\n~ she.3 me.7"},
        {"the first has, and its mark was deleted", "N\r\n~ me.6 she.4", "N\r\nL 2\r\n~ she.4 me.7"},
        {"both have", "N\r\nL 3\r\n~ me.7 she.4", nullptr},
        {"another one was stored over the former text", "N\r\nL 8\r\nL 9\r\n~ he.1",
         "N\r\nL 0\r\nL 1\r\nL 2\r\nL 9\r\n~ he.1 me.7"},
    };
    for (const auto& [what, present, merged] : cases) {
        const std::string first = "N\r\nL 0\r\nL 1", second = "N\r\nL 0\r\nL 1\r\nL 2";
        const AnnotationsMerge merge{{{"me.6", first}, {"me.7", second}}, second + "\r\nL 8", "N\r\nL 0\r\n~ she.3"};
        EXPECT_EQ(merge(present), merged ? std::optional<std::string>(merged) : std::nullopt) << what;
    }
}
