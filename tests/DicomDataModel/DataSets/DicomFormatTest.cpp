#include "DicomDataModel/DataSets/DicomFormat.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

struct Case {
    const char* value;
    const char* shown;
};

std::time_t At(const char* time) {
    std::tm moment{};
    strptime(time, "%Y-%m-%d %H:%M:%S", &moment);
    moment.tm_isdst = -1;
    return std::mktime(&moment);
}

std::string Expand(std::string date, const char* now) {
    std::string time = "unchanged";
    const bool hasTime = ExpandRelativeDate(date, time, At(now));
    return hasTime ? date + " " + time : date;
}

} // namespace

TEST(DicomFormat, TimesShowWhatTheyHold) {
    for (const auto& [value, shown] : {Case{"143015.123", "14:30:15"},
                                       {"1430", "14:30"},
                                       {"1430.5", "14:30"},
                                       {"14", "14H"},
                                       {"143", "143"},
                                       {"1", ""},
                                       {"", ""},
                                       {"14:30", "14:30"},
                                       {"1.5", "1.5"},
                                       {"1.55", ""},
                                       {"14.5", "14H"}})
        EXPECT_EQ(FormatTime(value), shown) << value;
}

TEST(DicomFormat, NamesBeginWithCapitalsInEveryAlphabet) {
    for (const auto& [value, shown] : {Case{"DOE^JOHN", "Doe, John"},
                                       {"DOE^JOHN^^^", "Doe, John   "},
                                       {"o'NEIL-SMITH", "O'neil-smith"},
                                       {"", ""},
                                       {"\nDOE^\x7FJOHN\t", " Doe,  John "},
                                       {"MÜLLER^ÅSA", "Müller, Åsa"},
                                       {"ДЮМА^АЛЕКСАНДР", "Дюма, Александр"},
                                       {"山田^太郎", "山田, 太郎"},
                                       {"KIM^MINJI=金^敏智=김^민지", "Kim, Minji 金 敏智 김 민지"}})
        EXPECT_EQ(FormatPersonName(value), shown) << value;
}

TEST(DicomFormat, APatientIsCalledByWhatIsKnownOfHim) {
    EXPECT_EQ(FormatPatient("DOE^JOHN", "4711"), "Doe, John (4711)");
    EXPECT_EQ(FormatPatient("NOTFALL^M", ""), "Notfall, M");
    EXPECT_EQ(FormatPatient("", "4711"), "(no name) (4711)");
}

TEST(DicomFormat, DatesFollowTheMask) {
    EXPECT_EQ(FormatDateWithSeparator("2004011"), "2004011");
    EXPECT_EQ(FormatDateWithSeparator("2004-01-15"), "2004-01-15");
    EXPECT_EQ(FormatDicomDate("2004/01/15"), FormatDicomDate("20040115"));
    EXPECT_EQ(ParseShownDate(FormatDicomDate("20040115")), "20040115");
    for (const char* const other : {"", "20040115", "15-01-04", "aa-bb-cccc", "15a01b2004"})
        EXPECT_EQ(ParseShownDate(other), other);
    EXPECT_EQ(ApplyDateMask("20040115", "DD.MM.CCYY"), "15.01.2004");
    EXPECT_EQ(ApplyDateMask("20040115", "MM/DD/YY"), "01/15/04");
    EXPECT_TRUE(IsSeparatedDate("2004-01-15"));
    EXPECT_FALSE(IsSeparatedDate("2004-01/15"));
}

TEST(DicomFormat, InstanceNumbersHaveFiveDigits) {
    for (const auto& [value, shown] : {Case{"7", "00007"}, {"  12", "00012"}, {"123456", "123456"}, {"", "00000"}})
        EXPECT_EQ(PadInstanceNumber(value), shown) << value;
}

TEST(DicomFormat, RelativeDatesBecomeQueryKeys) {
    EXPECT_EQ(Expand("TODAY", "2004-03-01 00:30:00"), "20040301");
    EXPECT_EQ(Expand("DAYS1", "2004-03-01 12:00:00"), "20040229-");
    EXPECT_EQ(Expand("DAYS0", "2004-03-01 12:00:00"), "20040301-");
    EXPECT_EQ(Expand("HOURS2", "2004-03-01 01:00:07"), "20040229- 230007-");
    EXPECT_EQ(Expand("20040101-", "2004-03-01 01:00:00"), "20040101-");
}

TEST(DicomFormat, DaysAreCountedAcrossTheChangeOfClocks) {
    const char* previous = std::getenv("TZ");
    setenv("TZ", "Europe/Berlin", 1);
    tzset();
    EXPECT_EQ(Expand("DAYS1", "2004-03-29 00:30:00"), "20040328-"); // clocks went forward on the 28th
    EXPECT_EQ(Expand("DAYS2", "2004-11-01 23:30:00"), "20041030-"); // and back on the 31st
    previous ? setenv("TZ", previous, 1) : unsetenv("TZ");
    tzset();
}
