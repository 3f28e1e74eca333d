#include "StudyDataModel/Looks/DMFrameViewSetting.h"

#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryString.h"
#include "StudyDataModel/Images/DMDicomOverlayData.h"

#include <gtest/gtest.h>

TEST(DMFrameViewSetting, DefaultsTakeThePlaceOfMissingValues) {
    const char* key = "FrameView Settings";
    const char* fontKey = "FrameView Settings\\Default Annotation Font";
    DMRegistry(key, {}, true).DeleteKey();
    EXPECT_STREQ(DMFrameViewSetting::Read().font.lfFaceName, "Verdana");
    const auto getNumber = [](const std::string& subKey, const char* name) {
        DWORD value = 12345;
        DMRegistryDWORD(subKey, name, value, true).Read();
        return value;
    };
    EXPECT_EQ(getNumber(fontKey, "Height"), 16u);
    EXPECT_EQ(getNumber(fontKey, "PitchAndFamily"), 32u);
    EXPECT_EQ(getNumber(key, "Movie Frame Delay Time"), 500u);

    DMFrameViewSetting changed;
    changed.font.lfHeight = -11;
    changed.font.lfCharSet = 255;
    changed.annotationColor = 0x0000FF;
    changed.overlayOutlining = false;
    changed.fontFactor = 1.5;
    ASSERT_TRUE(changed.Write());
    DMStringSetting text("Default Annotation Selected Color", "no number");
    ASSERT_TRUE(DMRegistryString(key, text, true).Write());
    const auto read = DMFrameViewSetting::Read();
    EXPECT_EQ(read.font, changed.font);
    EXPECT_EQ(read.fontFactor, 1.5f);
    EXPECT_EQ(read.selectedColor, 0xFFFFFFu);
    EXPECT_EQ(getNumber(key, "Default Annotation Selected Color"), 0xFFFFFFu);

    const DMDicomOverlayData item(0x00100010);
    EXPECT_EQ(item.font, changed.font);
    EXPECT_EQ(item.color, 0x0000FFu);
    EXPECT_FALSE(item.fontOutline);

    DMStringSetting faceName("FaceName", std::string(32, 'x'));
    ASSERT_TRUE(DMRegistryString(fontKey, faceName, true).Write());
    EXPECT_EQ(DMFrameViewSetting::Read().font, DMFrameViewSetting().font) << "a font that is damaged is none";
    DMFrameViewSetting().Write();
}
