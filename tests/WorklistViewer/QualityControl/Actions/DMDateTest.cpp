#include "WorklistViewer/QualityControl/Actions/DMDate.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "Support/Failures.h"

#include <gtest/gtest.h>

namespace {

DMDate StudyDate(const std::string& text) {
    return DMDate(DMDicomAttribute(tag::StudyDate, text));
}

DMDate BirthDate(const std::string& text) {
    return DMDate(DMDicomAttribute(tag::PatientBirthDate, text));
}

std::string Format(std::time_t time) {
    char text[9];
    std::strftime(text, sizeof text, "%Y%m%d", std::localtime(&time));
    return text;
}

std::string AgeOf(const std::string& birth, const std::string& study) {
    DMDicomAttribute age(tag::PatientAge, "unknown");
    const bool isTold = BirthDate(birth).ComputePatientAge(StudyDate(study), age);
    EXPECT_NE(isTold, age.GetValue().empty());
    return age.GetValue();
}

} // namespace

TEST(DMDate, IsADayBetween1800AndToday) {
    for (const auto* const date : {"18000101", "20000229", "20041231"})
        EXPECT_TRUE(StudyDate(date).IsValid()) << date;
    for (const auto* const date : {"17991231", "19000229", "20010229", "20000230", "20010431", "20011301", "20010100",
                                   "2001010", "200101011", "2001-1-1", " 2001010", "99990101"})
        EXPECT_FALSE(StudyDate(date).IsValid()) << date;
    const auto now = std::time(nullptr);
    EXPECT_TRUE(StudyDate(Format(now)).IsValid());
    EXPECT_FALSE(StudyDate(Format(now + 2 * 24 * 3600)).IsValid());
    EXPECT_TRUE(BirthDate("").IsValid());
    EXPECT_FALSE(StudyDate("").IsValid());
    EXPECT_FALSE(DMDate(DMDicomAttribute(tag::PatientName, "20010101")).IsValid());
}

TEST(DMDate, TellsTheAgeInTheLargestUnitThatSaysEnough) {
    const struct {
        const char *birth, *study, *age;
    } cases[] = {
        {"19600315", "20050314", "044Y"},
        {"19600315", "20050315", "045Y"},
        {"20030110", "20050109", "023M"},
        {"20030110", "20050110", "002Y"},
        {"20050101", "20050111", "010D"},
        {"20050101", "20050101", "000W"},
        {"20050101", "20050120", "002W"},
        {"20050115", "20050301", "006W"},
        {"20041231", "20050228", "008W"},
        {"20050102", "20050101", ""},
        {"", "20050101", ""},
        {"20050102", "", ""},
    };
    for (const auto& [birth, study, age] : cases)
        EXPECT_EQ(AgeOf(birth, study), age) << birth << ' ' << study;
}

TEST(DMDate, ComparesOnlyWhatIsADate) {
    EXPECT_TRUE(StudyDate("20040101").IsEarlierThan(StudyDate("20040102")));
    EXPECT_FALSE(StudyDate("20040102").IsEarlierThan(StudyDate("20040102")));
    EXPECT_EQ(test::FailureOf([] { StudyDate("20040101").IsEarlierThan(StudyDate("2004")); }), "Date is invalid.\n");
}
