#include "Integration/Dictation/DMDiagnosedStatus.h"

#include "LumedraDataModel/EmptySettings.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMSpeechSetting.h"

#include <gtest/gtest.h>

TEST(DMDiagnosedStatus, SitesTellItByTheirOwnAttributeAndValues) {
    const EmptySettings settings;
    EXPECT_EQ(DMDiagnosedStatus().GetTag(), tag::Diagnosed);
    EXPECT_TRUE(DMDiagnosedStatus().IsDiagnosed("Y"));
    EXPECT_FALSE(DMDiagnosedStatus().IsDiagnosed("y"));
    EXPECT_FALSE(DMDiagnosedStatus().IsDiagnosed(""));

    const auto configure = [](const std::string& values) {
        DMSpeechConfiguration configuration{.diagnosedTag = 0x00111234, .diagnosedValues = values};
        ASSERT_TRUE(DMSpeechSetting(configuration).Save());
    };
    configure(" R, F,,X ");
    const DMDiagnosedStatus status;
    EXPECT_EQ(status.GetTag(), 0x00111234U);
    for (const auto& [value, isDiagnosed] :
         {std::pair("R", true), {"F", false}, {" F", true}, {"X", true}, {"", false}})
        EXPECT_EQ(status.IsDiagnosed(value), isDiagnosed) << value;
    configure("");
    EXPECT_TRUE(DMDiagnosedStatus().IsDiagnosed("Y"));
    configure("  ");
    EXPECT_FALSE(DMDiagnosedStatus().IsDiagnosed("Y"));
}
