#include "Platform/Drawing/Fonts.h"

#include <QFontInfo>
#include <QFontMetrics>

#include <gtest/gtest.h>

using namespace platform;

TEST(Fonts, PositiveHeightsAreThoseOfCellsNegativeOnesThoseOfCharacters) {
    LOGFONT description{.lfHeight = -16, .lfWeight = 700, .lfItalic = 1, .lfFaceName = "Verdana"};
    const QFont characters = ToQFont(description);
    EXPECT_EQ(characters.pixelSize(), 16);
    EXPECT_TRUE(characters.bold());
    EXPECT_TRUE(characters.italic());

    for (const int height : {12, 16, 48}) {
        description.lfHeight = height;
        const QFontMetrics cells(ToQFont(description));
        EXPECT_NEAR(cells.ascent() + cells.descent(), height, 1);
    }
}

TEST(Fonts, MissingFacesHaveASubstituteAndKeepTheirNames) {
    for (const char* const face : {"Verdana", "Arial", "MS Sans Serif", "No such face"}) {
        LOGFONT description{.lfHeight = -20};
        SetFaceName(description, face);
        const QFont font = ToQFont(description);
        EXPECT_GT(MeasureText(font, "Lumedra").cx, 20) << face;
        EXPECT_EQ(GetFaceName(ToLogFont(font)), face);
        EXPECT_EQ(ToLogFont(font).lfHeight, -20);
    }
    EXPECT_EQ(QFontInfo(ToQFont({.lfHeight = -20, .lfFaceName = "Verdana"})).family(), "DejaVu Sans");
}

TEST(Fonts, FaceNamesAreCutBetweenCharacters) {
    const std::string thirty = "abcdefghijklmnopqrstuvwxyz1234";
    LOGFONT description;
    SetFaceName(description, thirty + "é");
    EXPECT_EQ(GetFaceName(description), thirty);
    SetFaceName(description, thirty.substr(1) + "é");
    EXPECT_EQ(GetFaceName(description), thirty.substr(1) + "é");
}

TEST(Fonts, TextsAreMeasured) {
    const QFont font = ToQFont({.lfHeight = -12}), larger = ToQFont({.lfHeight = -24});
    const SIZE normal = MeasureText(font, "Hanging Protocols");
    EXPECT_NEAR(MeasureText(larger, "Hanging Protocols").cx, 2 * normal.cx, normal.cx / 8.0);
    EXPECT_GE(MeasureText(font, "one two three", 30).cy, 3 * MeasureText(font, "one").cy);
}

TEST(Fonts, LinesEndBetweenWordsAndLoseNone) {
    using Lines = std::vector<std::string>;
    const QFont font = ToQFont({.lfHeight = -12, .lfFaceName = "Verdana"});
    const auto breakAt = [&](const std::string& widest, const std::string& text) {
        return BreakIntoLines(font, text, MeasureText(font, widest).cx + 1);
    };
    EXPECT_EQ(breakAt("only after the CT, not", "only after the CT, not"), Lines{"only after the CT, not"});
    EXPECT_EQ(breakAt("only after the CT, no", "only after the CT, not"), (Lines{"only after the CT,", "not"}));
    EXPECT_EQ(breakAt("mmmm", "a mmmmmm"), (Lines{"a", "mmmm", "mm"}));
    for (const int noRoom : {0, -4})
        EXPECT_EQ(BreakIntoLines(font, "abc de", noRoom).size(), 5U);
}
