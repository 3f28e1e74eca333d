#include "StudyDataModel/Annotations/AnnotationsMerge.h"

#include <gtest/gtest.h>

TEST(AnnotationsMerge, ReadersKeepTheirMarks) {
    const struct {
        const char *what, *known, *written, *present, *merged;
    } cases[] = {
        {"nobody else has stored", "N\r\nL 1\r\nQ 1", "N\r\nL 1\r\nL 2\r\nQ 1", "N\r\nL 1\r\nQ 1",
         "N\r\nL 1\r\nL 2\r\nQ 1"},
        {"both have added", "N\r\nL 1", "N\r\nL 1\r\nL 2", "N\r\nL 1\r\nL 3", "N\r\nL 1\r\nL 2\r\nL 3"},
        {"one has deleted, the other added", "N\r\nL 1", "", "N\r\nL 1\r\nL 3", "N\r\nL 3"},
        {"the last one is deleted", "N\r\nL 1", "", "N\r\nL 1", ""},
        {"the other has deleted it", "N\r\nL 1", "N\r\nL 1\r\nL 2", "N", "N\r\nL 2"},
        {"both have deleted it", "N\r\nL 1\r\nL 2", "N\r\nL 2", "N\r\nL 2", "N\r\nL 2"},
        {"the archive has it already", "N\r\nL 1", "N\r\nL 1\r\nL 2", "N\r\nL 2\r\nL 1", "N\r\nL 1\r\nL 2"},
        {"one of two that lie on each other is moved", "N\r\nL 1\r\nL 1", "N\r\nL 1\r\nL 5", "N\r\nL 1\r\nL 1",
         "N\r\nL 1\r\nL 5"},
        {"two lie on each other, and the other draws", "N\r\nL 1\r\nL 1", "N\r\nL 1\r\nL 1", "N\r\nL 1\r\nL 1\r\nL 2",
         "N\r\nL 1\r\nL 1\r\nL 2"},
        {"both have moved it", "N\r\nL 1", "N\r\nL 5", "N\r\nL 7", "N\r\nL 5\r\nL 7"},
        {"another program has changed its record", "N\r\nQ 1", "N\r\nL 1\r\nQ 1", "N\r\nQ 2", "N\r\nL 1\r\nQ 2"},
        {"on two frames of a movie", "", "N\r\nL 1\r\n# 6 L 1", "N\r\nL 1\r\n# 5 L 1",
         "N\r\nL 1\r\n# 6 L 1\r\nL 1\r\n# 5 L 1"},
    };
    for (const auto& [what, known, written, present, merged] : cases) {
        EXPECT_EQ(MergeAnnotations(written, known, present), merged) << what;
        EXPECT_EQ(MergeAnnotations(written, known, merged), merged) << what << ", and the archive is asked again";
    }
}
