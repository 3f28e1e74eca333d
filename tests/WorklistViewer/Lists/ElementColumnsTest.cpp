#include "WorklistViewer/Lists/ElementColumns.h"

#include "StudyDataModel/TreeBuilder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

std::string GetText(const DMDicomTreeElement& element, std::uint32_t tag) {
    return ElementColumns({tag}).MakeRow(element).front().text.value_or("-");
}

// A study with one series for each value.
std::unique_ptr<DMDicomTreeElement> MakeStudy(std::uint32_t tag, const std::vector<std::string>& values) {
    auto study = std::make_unique<DMDicomTreeElement>(level::Study);
    for (const auto& value : values)
        Add(*study, {{tag, value.c_str()}});
    return study;
}

} // namespace

TEST(ElementColumns, ShowWhatBelongsToAnElementAndWhatIsBelowIt) {
    DMDicomTreeElement patient(level::Patient);
    patient.SetAttributeValue(tag::PatientName, "Doe^John");
    auto& study = Add(patient, {{tag::StudyDate, "20240311"}, {tag::Diagnosed, "Y"}});
    Add(study, {{tag::Modality, "CT"}, {tag::SeriesNumber, "10"}});
    Add(study, {{tag::Modality, "MR"}, {tag::SeriesNumber, "9"}});
    Add(study, {{tag::Modality, "CT"}, {tag::SeriesNumber, "10"}});
    for (const auto* const element : {&patient, &study}) {
        EXPECT_EQ(GetText(*element, tag::PatientName), "Doe, John");
        EXPECT_EQ(GetText(*element, tag::StudyDate), "11-03-2024");
        EXPECT_EQ(GetText(*element, tag::Modality), "CT, MR") << "each once";
        EXPECT_EQ(GetText(*element, tag::SeriesNumber), "10, 9, 10");
        EXPECT_EQ(GetText(*element, tag::AccessionNumber), "-");
    }
    EXPECT_EQ(GetText(*study.GetChildren()[1], tag::Modality), "MR");
}

TEST(ElementColumns, SortDatesByTimeAndNumbersBySize) {
    const auto getKey = [](std::uint32_t tag, const char* value) {
        return ElementColumns({tag}).MakeRow(*MakeStudy(tag, {value})).front().sortText;
    };
    EXPECT_LT(getKey(tag::StudyDate, "20231231"), getKey(tag::StudyDate, "20240101"));
    EXPECT_LT(getKey(tag::SeriesNumber, "-3"), getKey(tag::SeriesNumber, "9"));
    EXPECT_LT(getKey(tag::SeriesNumber, "9"), getKey(tag::SeriesNumber, "10"));
}

TEST(ElementColumns, SortStudiesOfOneDayByTheirTime) {
    const auto getKey = [](const char* time) {
        DMDicomTreeElement patient(level::Patient);
        const auto& study = Add(patient, {{tag::StudyDate, "20240311"}, {tag::StudyTime, time}});
        return ElementColumns({tag::StudyDate}).MakeRow(study).front().sortText;
    };
    EXPECT_LT(getKey("020000"), getKey("091200"));
}

TEST(ElementColumns, LongTextsEndInDots) {
    const std::vector<std::string> numbers{"1", "2", "3", "4", "5", "6", "7", "8", "9", "10", "11"};
    EXPECT_EQ(GetText(*MakeStudy(tag::SeriesNumber, numbers), tag::SeriesNumber), "1, 2, 3, 4, 5, 6, 7, 8, 9,..");
    const std::string longText(80, 'x');
    EXPECT_EQ(GetText(*MakeStudy(tag::SeriesDescription, {longText, "a", "b"}), tag::SeriesDescription),
              longText + ",..");
    const std::string part(99, 'x');
    EXPECT_EQ(GetText(*MakeStudy(tag::SeriesDescription, {part + "," + part + "," + part}), tag::SeriesDescription),
              part + "," + part + ",..");
    EXPECT_EQ(GetText(*MakeStudy(tag::SeriesDescription, {std::string(300, 'x')}), tag::SeriesDescription),
              std::string(253, 'x') + "..");
}
