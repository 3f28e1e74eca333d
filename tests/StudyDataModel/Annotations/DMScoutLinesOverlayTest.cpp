#include "StudyDataModel/Annotations/DMScoutLinesOverlay.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/LoggedText.h"

#include <gmock/gmock.h>

namespace {

constexpr COLORREF lightBlue = 0xFF8080, green = 0x00FF00, white = 0xFFFFFF;

std::unique_ptr<DMImage> MakeImage(const std::string& position, const std::string& orientation,
                                   const std::string& spacing = "1\\1") {
    return LoadedImage({{tag::ImagePositionPatient, position},
                        {tag::ImageOrientationPatient, orientation},
                        {tag::PixelSpacing, spacing},
                        {tag::Rows, "100"},
                        {tag::Columns, "100"}});
}

// Axial slices on a coronal localizer. The second one has two frames.
class ScoutLinesTest : public testing::Test {
protected:
    ScoutLinesTest() {
        for (const auto& [position, frameCount] : {std::pair("0\\0\\-10", 1), {"0\\0\\-20", 2}, {"0\\0\\-30", 1}}) {
            images.push_back(MakeImage(position, "1\\0\\0\\0\\1\\0"));
            for (int number = 1; number <= frameCount; ++number)
                frames.AddFrameCopy({images.back().get(), number});
        }
        overlay.Rebuild();
    }
    DMScoutLineAnnotation* Line(std::size_t index) const { return overlay.FindScoutLine({images.at(index).get(), 1}); }
    std::vector<COLORREF> Colors() const {
        std::vector<COLORREF> colors;
        for (const auto& line : overlay.GetAnnotationList())
            colors.push_back(dynamic_cast<const DMScoutLineAnnotation&>(*line).GetCut().GetColor());
        return colors;
    }

    std::unique_ptr<DMImage> localizer = MakeImage("0\\0\\0", "1\\0\\0\\0\\0\\-1");
    DMFrame localizerFrame{localizer.get(), 1};
    std::vector<std::unique_ptr<DMImage>> images;
    DMFrameList frames;
    DMScoutLinesOverlay overlay{&localizerFrame, &frames};
};

} // namespace

TEST(DMScoutLineAnnotation, OutlineSeenEdgeOnIsALine) {
    const std::pair<std::array<POINT, 4>, bool> cases[] = {
        {{{{10, 10}, {200, 10}, {201, 11}, {11, 11}}}, true},   {{{{10, 10}, {11, 10}, {11, 300}, {10, 300}}}, true},
        {{{{10, 10}, {200, 10}, {200, 300}, {10, 300}}}, true}, {{{{10, 10}, {10, 10}, {10, 10}, {10, 10}}}, false},
        {{{{10, 10}, {200, 10}, {100, 90}, {10, 10}}}, false},
    };
    SetLogThreshold(LogLevel::Warn);
    for (const auto& [corners, isRegular] : cases) {
        const std::string log = LoggedBy([&] {
            const DMScoutLineAnnotation line(corners, {{{10, 150}, {200, 150}}}, DMFrame(), false);
            EXPECT_TRUE(line.HitTest({100, 150}, 2)) << "where the slice cuts the localizer";
            EXPECT_FALSE(line.HitTest({100, 10}, 2));
        });
        EXPECT_EQ(log.find("does not result in a line or a square") == log.npos, isRegular) << corners[2].x;
    }
}

TEST_F(ScoutLinesTest, EachLoadedImageHasOneLine) {
    EXPECT_EQ(overlay.GetAnnotationCount(), 3U);
    ASSERT_TRUE(Line(1));
    EXPECT_EQ(Line(1)->GetStart(), (POINT{0, 20}));
    EXPECT_EQ(Line(1)->GetEnd(), (POINT{100, 20}));
    EXPECT_EQ(overlay.GetFrameOfScoutLine(Line(1)), DMFrame(images[1].get(), 1));
    EXPECT_EQ(overlay.FindScoutLine({images[1].get(), 2}), Line(1)) << "in the same place";

    DMImage late;
    frames.AddFrameCopy({&late, 1});
    overlay.Rebuild();
    EXPECT_EQ(overlay.GetAnnotationCount(), 3U);
    EXPECT_THROW(overlay.AddScoutLine(frames.GetLastFrame()), DMException);
    EXPECT_THROW(overlay.AddScoutLine(nullptr), DMException);
}

TEST_F(ScoutLinesTest, CurrentLineStandsOutAndIsTheOnlyOneToSelect) {
    overlay.SelectScoutLineOfFrame({images[1].get(), 1});
    EXPECT_EQ(overlay.HighlightCurrentScoutLine(), Line(1));
    EXPECT_EQ(Colors(), (std::vector<COLORREF>{lightBlue, white, lightBlue}));
    EXPECT_EQ(Line(1)->GetCut().GetLineThickness(), 3);
    EXPECT_EQ(Line(1)->GetSides()[1]->GetColor(), lightBlue);
    EXPECT_EQ(overlay.GetCurrentScoutLine(), Line(1));
    EXPECT_EQ(overlay.AnnotationAt({50, 20}, 3, true, {}), Line(1));
    EXPECT_EQ(overlay.AnnotationAt({50, 30}, 3, true, {}), nullptr);
    EXPECT_EQ(overlay.AnnotationAt({50, 30}, 3, false, {}), Line(2));

    overlay.SetCurrentScoutLine(Line(0));
    overlay.HighlightCurrentScoutLine();
    EXPECT_EQ(Colors(), (std::vector<COLORREF>{white, lightBlue, lightBlue}));
}

TEST_F(ScoutLinesTest, EndsKeepTheirMarks) {
    overlay.MarkFirstAndLastScoutLines();
    EXPECT_EQ(Colors(), (std::vector<COLORREF>{lightBlue, lightBlue, lightBlue}));
    overlay.SetMarkEnds(true);
    overlay.MarkFirstAndLastScoutLines();
    EXPECT_EQ(Colors(), (std::vector<COLORREF>{green, lightBlue, green}));
    overlay.SetCurrentScoutLine(Line(2));
    overlay.HighlightCurrentScoutLine();
    EXPECT_EQ(Colors(), (std::vector<COLORREF>{green, lightBlue, white}));
    overlay.SetCurrentScoutLine(nullptr);
    EXPECT_EQ(Colors(), (std::vector<COLORREF>{green, lightBlue, green}));
    EXPECT_EQ(overlay.GetCurrentScoutLine(), nullptr);

    frames.RemoveFrame(*frames.GetLastFrame());
    overlay.MarkFirstAndLastScoutLines();
    EXPECT_EQ(Colors(), (std::vector<COLORREF>{green, green, lightBlue}));
}

TEST_F(ScoutLinesTest, SurveyInSeveralPlanesHasThoseThatCrossTheLocalizerAndNoEnds) {
    for (const char* const plane : {"1\\0\\0\\0\\0\\-1", "0\\1\\0\\0\\0\\-1"}) {
        images.push_back(MakeImage("10\\10\\0", plane));
        frames.AddFrameCopy({images.back().get(), 1});
    }
    overlay.Rebuild();
    EXPECT_FALSE(Line(3)) << "parallel to the localizer";
    EXPECT_TRUE(Line(4));
    overlay.SetMarkEnds(true);
    overlay.MarkFirstAndLastScoutLines();
    EXPECT_THAT(Colors(), testing::Each(lightBlue));
}

TEST_F(ScoutLinesTest, LocalizerWithoutPixelSpacingShowsNone) {
    const auto image = MakeImage("0\\0\\0", "1\\0\\0\\0\\0\\-1", "");
    const DMFrame frame(image.get(), 1);
    EXPECT_EQ(DMScoutLinesOverlay(&frame, &frames).GetAnnotationCount(), 0U);
}

TEST_F(ScoutLinesTest, JoinOnlyWhatHasTheSameFrameOfReference) {
    struct Place {
        const char *frameOfReference, *study;
    };
    struct Case {
        Place localizer, slice;
        bool hasLine;
    };
    const Case cases[] = {{{"1.2.3", "9"}, {"1.2.3", "8"}, true},
                          {{"1.2.3", "9"}, {"1.2.4", "9"}, false},
                          {{"1.2.3", "9"}, {"", "9"}, false},
                          {{"", "9"}, {"", "9"}, true},
                          {{"", "9"}, {"", "8"}, false}};
    const auto put = [](DMImage& image, const Place& place) {
        image.SetAttributeValue(tag::FrameOfReferenceUID, place.frameOfReference);
        image.SetAttributeValue(tag::StudyInstanceUID, place.study);
    };
    for (const auto& test : cases) {
        put(*localizer, test.localizer);
        put(*images[0], test.slice);
        EXPECT_EQ(DMScoutLinesOverlay(&localizerFrame, &frames).FindScoutLine({images[0].get(), 1}) != nullptr,
                  test.hasLine)
            << test.slice.frameOfReference << ", study " << test.slice.study;
    }
}
