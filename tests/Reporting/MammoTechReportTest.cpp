#include "Reporting/MammoTechReport.h"

#include <gtest/gtest.h>

TEST(MammoTechReport, IsATextThatCanBeReadBack) {
    MammoTechReport report;
    EXPECT_TRUE(report.IsEmpty());
    report.comments = " \n";
    EXPECT_TRUE(report.IsEmpty());
    report.comments.clear();
    report.findings[0].isRight = true;
    report.findings[2].isLeft = true;
    report.markers = {{45, 62, 'N'}};
    const std::string text = "NIPPLE\nSecretion RIGHT \nRetraction \nRed areola LEFT \nAreolar eczema \n"
                             "[045, 062, N]\nCOMMENTS\n";
    EXPECT_EQ(report.Compose(), text);
    EXPECT_EQ(MammoTechReport::Parse(text), report);

    report.comments = "COMMENTS\n\n[001, 001, S]\n";
    EXPECT_EQ(MammoTechReport::Parse(report.Compose()), report);
}

TEST(MammoTechReport, DamagedTextsAreReadAsFarAsTheyGo) {
    EXPECT_FALSE(MammoTechReport::Parse(""));
    EXPECT_FALSE(MammoTechReport::Parse("No findings."));
    EXPECT_TRUE(MammoTechReport::Parse("NIPPLE")->IsEmpty());
    const auto report = MammoTechReport::Parse("NIPPLE\r\nSecretion\r\n\r\n\r\n\r\n[999, -50, S]\n[1\n[]\n");
    EXPECT_EQ(report->markers, (std::vector<DMMammoMarker>{{99, 0, 'S'}}));
}
