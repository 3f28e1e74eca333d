#include "PixelPipeline/Values/DMHologicLUTSetting.h"

#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "LumedraInfrastructure/Settings/RegistryKey.h"
#include "PixelPipeline/SmallImage.h"

#include <gmock/gmock.h>

namespace {

struct DMHologicLUT : testing::Test {
    ~DMHologicLUT() override { DMRegistry("Hologic LUT", "", false).DeleteKey(); }
};

// A raw mammogram whose values rise from 100 by the column
std::unique_ptr<DMDataset> RawMammogram(const Values& values = {}) {
    constexpr int columns = 500, rows = 401;
    Words samples;
    for (int i = 0; i < columns * rows; ++i)
        samples.push_back(static_cast<std::uint16_t>(100 + 10 * (i % columns)));
    Values all = {{tag::Manufacturer, "LORAD"},
                  {tag::BodyPartExamined, "BREAST"},
                  {tag::Modality, "MG"},
                  {tag::PresentationIntentType, "FOR PROCESSING"},
                  {tag::PhotometricInterpretation, "MONOCHROME1"},
                  {tag::BitsStored, "14"},
                  {tag::HighBit, "13"}};
    all.insert(all.end(), values.begin(), values.end());
    return GrayImage(columns, rows, samples, all);
}

} // namespace

TEST_F(DMHologicLUT, SettingIsKeptForTheMachine) {
    EXPECT_EQ(DMHologicLUTSetting::Read().level, 23);
    EXPECT_EQ(DMHologicLUTSetting::Read().contrast, 500);

    DMHologicLUTSetting setting;
    setting.level = 23.1;
    setting.levelRangeMax = 40;
    ASSERT_EQ(setting.Write(), 0);
    EXPECT_EQ(DMHologicLUTSetting::Read().level, 23.1f);
    EXPECT_EQ(DMHologicLUTSetting::Read().levelRangeMax, 40);

    RegistryKey key;
    ASSERT_EQ(
        key.Open(platform::RegistryRoot::LocalMachine, DMRegistry::defaultBasePath + std::string("Hologic LUT"), true),
        0);
    std::string text;
    key.Read("Level", text);
    EXPECT_EQ(text, "23.100000");
    key.DeleteValue("Contrast");
    key.Write("LevelRangeMax", std::string("40"));
    EXPECT_EQ(DMHologicLUTSetting::Read().contrast, 500);
    EXPECT_EQ(DMHologicLUTSetting::Read().levelRangeMax, 0);
}

TEST_F(DMHologicLUT, MakesRawMammogramsReadable) {
    const LoadedFrame frame(RawMammogram());
    const DMPixelPipeline pipeline(frame.GetFrame());
    EXPECT_TRUE(pipeline.IsHologicProcessingImage());
    EXPECT_EQ(pipeline.GetModalityValue(0, 40), 3913);
    EXPECT_EQ(pipeline.GetModalityValue(0, 200), 1785); // as dense as the densest part
    EXPECT_EQ(pipeline.GetModalityValue(0, 490), 147);
    EXPECT_TRUE(pipeline.ComputeDefaultWindow() == DMWindowLevel(2002, 3822));

    DMHologicLUTSetting setting;
    setting.contrast = 5000;
    ASSERT_EQ(setting.Write(), 0);
    EXPECT_GT(DMPixelPipeline(frame.GetFrame()).GetModalityValue(0, 200), 3000);
}

TEST_F(DMHologicLUT, LeavesOtherMammogramsAsTheyAre) {
    const LoadedFrame finished(RawMammogram({{tag::PresentationIntentType, "FOR PRESENTATION"}}));
    const DMPixelPipeline pipeline(finished.GetFrame());
    EXPECT_FALSE(pipeline.IsHologicProcessingImage());
    EXPECT_EQ(pipeline.GetModalityValue(0, 40), 500);

    const LoadedFrame small(RawMammogram({{tag::Rows, "400"}}));
    EXPECT_EQ(DMPixelPipeline(small.GetFrame()).GetModalityValue(0, 40), 500);
}
