#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/LoadedImage.h"

#include <gtest/gtest.h>

TEST(DMDicomOverlayData, TellsTheValueOfTheImage) {
    struct Case {
        std::uint32_t tag;
        std::string value;
        const char* prefix;
        const char* suffix;
        int digits; // -1: not rounded
        const char* text;
    };
    const Case cases[] = {
        {tag::PatientName, "DOE^JOHN", "NAME ", "", -1, "NAME : Doe, John "},
        {tag::EchoTime, "4.6", "", "ms", -1, "Echo time (MR): 4.6 ms"},
        {tag::EchoTime, "", "ECHO ", "ms", -1, ""},
        {tag::StudyDate, "20040115", "DATE ", "", 1, "DATE : 15-01-2004 "},
        {tag::SliceThickness, "2.50000", "SLICE ", "", -1, "SLICE : 2.50000 "},
        {tag::SliceThickness, "2.50000", "SLICE ", "", 1, "SLICE : 2.5 "},
        {tag::SpatialResolution, "0.4883", "R", "", 2, "R: 0.49 "},
        {tag::SpatialResolution, "0.4883", "R", "", 0, "R: 0 "},
        {tag::SpatialResolution, "0.5\\0.5", "R", "", 2, "R: 0.5\\0.5 "},
        {tag::SpatialResolution, "0.5", "R", "", 2'000'000'000, "R: 0.5000000000000000 "},
        {tag::WindowCenter, "40.25", "C ", "", 0, "C : 40.25 "},
        {tag::WindowWidth, "", "W ", "", -1, "W :  "},
    };
    for (const auto& [tag, value, prefix, suffix, digits, text] : cases) {
        DMDicomTreeElement study(level::Study);
        study.AddChild(LoadedImage());
        const auto& image = dynamic_cast<const DMImage&>(*study.GetChildren().back());
        if (!value.empty())
            study.SetAttributeValue(tag, value);
        DMDicomOverlayData item(tag);
        item.prefix = prefix;
        item.suffix = suffix;
        item.roundedOff = digits >= 0;
        item.roundOffDigits = digits;
        EXPECT_EQ(item.GetText(image), text);
    }
}

TEST(DMDicomOverlayData, WindowsBelongToGreyImages) {
    const DMDicomOverlayData centre(tag::WindowCenter);
    EXPECT_EQ(centre.GetText(*LoadedImage()), "WindowCenter:  ");
    EXPECT_EQ(centre.GetText(*LoadedImage({{tag::PhotometricInterpretation, "RGB"}, {tag::SamplesPerPixel, "3"}})), "");
    const auto named = LoadedImage({{tag::StudyInstanceUID, "1.2"}});
    EXPECT_EQ(DMDicomOverlayData(tag::StudyInstanceUID).GetText(*named), "") << "not for overlays";
}

TEST(DMDicomOverlayConfiguration, CopiesHaveTheirOwnContents) {
    DMDicomOverlayConfiguration original("", true);
    EXPECT_EQ(original.GetName(), "unspecifiedDicomOverlayConfiguration");
    DMDicomOverlayData item(tag::PatientID);
    item.SetPrefixFromResource(3173);
    original.AddDicomOverlayData(item);
    original.AddDicomOverlayData(item);
    EXPECT_EQ(original.AddGroup(tag::PatientID), 0);
    DMDicomOverlayConfiguration copy(original);
    EXPECT_TRUE(copy.HasAutoScaleFont());
    copy.GetItems()[0].prefix = "other";
    EXPECT_EQ(original.GetItems()[0].prefix, "ID ");
    copy = original;
    EXPECT_EQ(copy.GetItems()[0].prefix, "ID ");
    EXPECT_EQ(copy.FindGroupOfTag(tag::PatientID), 0);
}

TEST(DMDicomOverlayConfiguration, GroupsHoldEachTagOnce) {
    DMDicomOverlayConfiguration configuration("CT");
    EXPECT_EQ(configuration.AddGroup(tag::PatientID), 0);
    EXPECT_EQ(configuration.AddGroup(tag::StudyDate), 1);
    configuration.AddDicomTagToGroup(1, tag::StudyTime);
    configuration.AddDicomTagToGroup(1, tag::StudyTime);
    EXPECT_EQ(configuration.GetGroups()[1].GetTags(), (std::vector<std::uint32_t>{tag::StudyDate, tag::StudyTime}));
    EXPECT_EQ(configuration.FindGroupOfTag(tag::StudyTime), 1);
    EXPECT_EQ(configuration.RemoveDicomTagFromGroup(tag::StudyTime), 1);
    EXPECT_EQ(configuration.RemoveDicomTagFromGroup(tag::StudyTime), -1);
    for (const int group : {-1, 2})
        EXPECT_THROW(configuration.AddDicomTagToGroup(group, tag::PatientID), DMException);
}
