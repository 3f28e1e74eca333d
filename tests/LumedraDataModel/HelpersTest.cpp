#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/SortDisplaySets.h"
#include "LumedraDataModel/Settings/Archives/IsLocalAddress.h"
#include "LumedraDataModel/Settings/NumberLists.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(NumberLists, EndWithACommaOrParenthesis) {
    const struct {
        std::string text;
        std::vector<int> numbers;
    } cases[] = {{"(12,7,40)", {12, 7, 40}}, {"( 1, 2 ,3", {1, 2}}, {"()", {}}, {"12,7", {12}}};
    for (const auto& [text, numbers] : cases)
        EXPECT_EQ(ParseNumberList(text), numbers) << text;
    EXPECT_EQ(ParseNumberList(""), std::nullopt);
    EXPECT_EQ(ParseNumberList("(1,4294967295)"), std::nullopt);
}

TEST(SortDisplaySets, PutsTheNewestStudyFirst) {
    const auto makeSeries = [](const std::string& date, const std::string& time) {
        auto series = std::make_unique<DMDicomTreeElement>(level::Series);
        series->SetAttributeValue(tag::StudyDate, date);
        series->SetAttributeValue(tag::StudyTime, time);
        return series;
    };
    const auto oldSeries = makeSeries("20010501", "080000"), newSeries = makeSeries("20030110", "080000"),
               laterSeries = makeSeries("20030110", "080001"), undatedSeries = makeSeries("20040101", "");
    DMDisplaySet undated(undatedSeries.get()), old(oldSeries.get()), recent(newSeries.get()), later(laterSeries.get());
    std::vector<DMDisplaySet*> sets{&undated, &old, nullptr, &recent, &later};
    SortDisplaySetsByStudyDateTime(sets);
    EXPECT_THAT(sets, ElementsAre(&later, &recent, &old, &undated));
}

TEST(ViewPayloads, AHintWithoutItsPayloadIsRefused) {
    DMDicomHint studies(7);
    DMStringHint series("1.2.3");
    EXPECT_EQ(GetPayload<DMDicomHint>(&studies).level, 7);
    EXPECT_THROW(GetPayload<DMDicomHint>(&series), DMException);
    EXPECT_THROW(GetPayload<DMDicomHint>(nullptr), DMException);
}

TEST(IsLocalAddress, KnowsThisComputer) {
    EXPECT_TRUE(IsLocalAddress({127, 0, 0, 1}));
    EXPECT_FALSE(IsLocalAddress({0, 0, 0, 0}));
}
