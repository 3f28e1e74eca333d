#include "StudyDataModel/Workflows/ArchiveExperience.h"

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <gtest/gtest.h>

namespace {

using namespace std::chrono_literals;

class ArchiveExperienceTest : public testing::Test {
protected:
    // After a request for an image that has taken so long.
    void Fail(std::chrono::seconds time, const DMErrorCode& code = DMDicomErrorCode::COMMAND_FAILED) {
        experience.NoteFailure(archive, ArchiveExperience::Clock::now() - time, DMException(code, "No way"));
    }
    bool HasHope(ArchiveExperience::Clock::time_point requested) {
        try {
            experience.CheckHope(archive, requested);
            return true;
        } catch (const DMException& exception) {
            EXPECT_EQ(exception.GetDescription(), "No way");
            return false;
        }
    }

    const ArchiveExperience::Clock::time_point start = ArchiveExperience::Clock::now();
    const DMArchiveLocation archive{"", "127.0.0.1", "X", 1, ArchiveLocationType::Archive, "", false, 0};
    ArchiveExperience experience;
};

} // namespace

TEST_F(ArchiveExperienceTest, TheRestOfALoadNeedNotWaitForAnArchiveThatIsOff) {
    Fail(20s, DMDicomErrorCode::ARCHIVE_NOT_FOUND);
    EXPECT_FALSE(HasHope(start));
    EXPECT_TRUE(HasHope(ArchiveExperience::Clock::now())); // the user tries again
}

TEST_F(ArchiveExperienceTest, SomeImagesInARowThatDoNotComeAreEnough) {
    for (int i = 0; i < 10; ++i)
        Fail(0s);
    EXPECT_TRUE(HasHope(start)); // which costs no time
    Fail(10s);
    Fail(10s);
    EXPECT_TRUE(HasHope(start));
    Fail(10s);
    EXPECT_FALSE(HasHope(start));
}

TEST_F(ArchiveExperienceTest, AnImageThatComesGivesHope) {
    Fail(20s, DMDicomErrorCode::ARCHIVE_NOT_FOUND);
    experience.NoteImage(archive);
    EXPECT_TRUE(HasHope(start));
    Fail(20s, DMDicomErrorCode::ARCHIVE_NOT_FOUND); // the image has come while this one waited
    EXPECT_TRUE(HasHope(start));
}
