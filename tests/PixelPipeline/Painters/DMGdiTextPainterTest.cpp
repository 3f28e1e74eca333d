#include "PixelPipeline/Painters/DMGdiTextPainter.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "PixelPipeline/Painters/Canvas.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/Drawing/Fonts.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMAngleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMArrowAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <gtest/gtest.h>
#include <map>
#include <numbers>
#include <set>

namespace {

// Tells the texts instead of drawing them.
class TextReader : public DMTextPainter {
public:
    using DMTextPainter::DMTextPainter;
    std::string text;

protected:
    void DrawTextAnnotation(const DMTextAnnotation&) override {}
    void DrawFixedText(const DMFixedTextAnnotation& annotation) override { text = GetFixedText(annotation); }
};

} // namespace

TEST(DMTextPainter, ShowsTheWindowAsItIs) {
    DMViewPortPresentationState state;
    TextReader reader(PaintSettings{state, {}, {}});
    const DMFixedTextAnnotation centre("old", TextAlignment::Left, {}, tag::WindowCenter, true);
    const DMFixedTextAnnotation width("old", TextAlignment::Left, {}, tag::WindowWidth, true);
    for (const auto& [value, shown] : {std::pair{-600.0, "-600"}, {39.5, "40"}, {-39.5, "-40"}}) {
        state.SetWindowLevel(value, 1500.4);
        reader.DrawText(centre);
        EXPECT_EQ(reader.text, std::string("WC: ") + shown);
    }
    reader.DrawText(width);
    EXPECT_EQ(reader.text, "WW: 1500");
    state.SetWindowLevel(0.55, 0.3);
    reader.DrawText(width);
    EXPECT_EQ(reader.text, "WW: 0.30");
}

TEST(DMGdiTextPainter, TextsGrowWithThePictureAndTellWhereTheyAre) {
    DMTextAnnotation text("12.5 mm", {100, 50}, true);
    Canvas canvas(800, 800);
    TextPlaces places;
    canvas.state.SetZoomFactor(2);
    canvas.settings.offset = {10, 10};
    canvas.settings.textPlaces = &places;
    const auto getHeight = [&](RECT imageRect) {
        canvas.settings.imageRect = imageRect;
        canvas.Paint(text);
        return places[&text].Height() * 2;
    };
    LOGFONT description = text.GetLogFont();
    description.lfHeight = 24;
    text.SetLogFont(description);
    EXPECT_NEAR(getHeight({0, 0, 400, 400}), 24, 2);
    EXPECT_NEAR(getHeight({0, 0, 800, 1000}), 48, 2);
    EXPECT_NEAR(getHeight({0, 0, 200, 800}), 12, 2);

    const RECT place = places[&text];
    EXPECT_EQ(place.left, 100);
    EXPECT_EQ(place.top, 50);
    const RECT painted = canvas.GetPainted();
    EXPECT_NEAR(painted.left, 210, 3);
    EXPECT_GE(painted.top, 110);

    for (const double scale : {1.0, 2.0}) {
        canvas.settings.screenScale = scale;
        EXPECT_GE(getHeight({0, 0, 2, 2}), 10 * scale) << "or nobody could read them";
    }
    text.SetTextOffset({30, 40});
    getHeight({0, 0, 400, 400});
    EXPECT_EQ(places[&text].left, 130);
}

TEST(DMGdiTextPainter, MegabytesOfTextTakeNoLongerThanWhatHasRoom) {
    TextPlaces places;
    Canvas canvas;
    canvas.settings.textPlaces = &places;
    const DMTextAnnotation text(std::string(1'000'000, 'a'), {10, 10}, true);
    canvas.Paint(text);
    ASSERT_EQ(places.size(), 1U);
    EXPECT_LT(places[&text].Width(), 200'000);
}

// An image is seen in a viewport and as a thumbnail at once.
TEST(DMGdiTextPainter, LabelsAreHitWhereTheViewShowsThem) {
    DMOverlay overlay(OverlayType::Annotations);
    overlay.AddAnnotation(std::make_unique<DMLengthMeasurementAnnotation>(POINT{100, 100}, POINT{100, 300}, true));
    const auto& measurement = dynamic_cast<const DMLengthMeasurementAnnotation&>(*overlay.GetAnnotationList().front());
    const auto paint = [&](float zoom) {
        TextPlaces places;
        Canvas canvas(1600, 1600);
        canvas.state.SetZoomFactor(zoom);
        canvas.settings.textPlaces = &places;
        canvas.Paint(measurement);
        return places;
    };
    const TextPlaces large = paint(4), small = paint(0.5F);
    const RECT label = small.at(&measurement.GetLabel());
    const POINT lastLetter{label.right - 2, label.top + 2};
    EXPECT_EQ(overlay.AnnotationAt(lastLetter, 1, true, small), &measurement);
    EXPECT_EQ(overlay.AnnotationAt(lastLetter, 1, true, large), nullptr);
}

// 19.6 over 20.3 would read 29.6.
TEST(DMGdiTextPainter, ALesionMeasuredAgainShowsBothNumbers) {
    for (const int y : {0, 100, 199}) {
        Canvas canvas;
        TextPlaces places;
        canvas.settings.textPlaces = &places;
        DMOverlay overlay(OverlayType::Annotations);
        for (const int shift : {0, 3, 1})
            overlay.AddAnnotation(
                std::make_unique<DMLengthMeasurementAnnotation>(POINT{20 + shift, y}, POINT{100, y}, true));
        canvas.Paint(overlay);
        std::vector<QRect> labels;
        for (const auto& [text, place] : places)
            labels.push_back(platform::ToQRect(place));
        ASSERT_EQ(labels.size(), 3U);
        for (std::size_t i = 0; i < labels.size(); ++i) {
            EXPECT_TRUE(canvas.image.rect().contains(labels[i])) << y;
            const QRect &label = labels[i], &next = labels[(i + 1) % labels.size()];
            EXPECT_LE(label.intersected(next).height(), label.height() / 5) << y; // letters do not fill their cells
        }
    }
}

TEST(DMGdiTextPainter, NumbersOfLinesCloseToEachOtherKeepTheirOrder) {
    for (const std::vector<int>& drawn : std::vector<std::vector<int>>{
             {100, 108}, {108, 100}, {100, 108, 116}, {100, 116, 108}, {108, 100, 116}, {116, 108, 100}}) {
        Canvas canvas(300, 300);
        TextPlaces places;
        canvas.settings.textPlaces = &places;
        DMOverlay overlay(OverlayType::Annotations);
        std::map<int, const DMTextAnnotation*> labels; // by the height of their lines
        for (const int y : drawn) {
            auto line = std::make_unique<DMLengthMeasurementAnnotation>(POINT{100, y}, POINT{180, y}, true);
            labels[y] = &line->GetLabel();
            overlay.AddAnnotation(std::move(line));
        }
        canvas.Paint(overlay);
        for (auto upper = labels.begin(), lower = std::next(upper); lower != labels.end(); ++upper, ++lower)
            EXPECT_LT(places[upper->second].top, places[lower->second].top) << testing::PrintToString(drawn);
    }
}

// A number at the line of another lesion would tell the size of that.
TEST(DMGdiTextPainter, NumbersAreNearestToTheirOwnLines) {
    using Line = std::pair<POINT, POINT>;
    const auto getDistance = [](const RECT& text, const Line& line) {
        double nearest = 1000;
        for (int i = 0; i <= 50; ++i) {
            const double x = line.first.x + (line.second.x - line.first.x) * i / 50.0;
            const double y = line.first.y + (line.second.y - line.first.y) * i / 50.0;
            const double right = std::max({text.left - x, x - text.right, 0.0});
            const double down = std::max({text.top - y, y - text.bottom, 0.0});
            nearest = std::min(nearest, std::hypot(right, down));
        }
        return nearest;
    };
    for (const std::vector<Line>& lines : std::vector<std::vector<Line>>{
             {{{100, 100}, {130, 100}}, {{100, 108}, {160, 108}}},                           // the shorter above
             {{{100, 100}, {160, 100}}, {{100, 105}, {130, 105}}},                           // and below
             {{{100, 100}, {112, 100}}, {{106, 110}, {120, 110}}, {{112, 120}, {130, 120}}}, // a staircase
             {{{100, 100}, {100, 130}}, {{120, 100}, {120, 133}}, {{140, 100}, {140, 136}}}, // upright
             {{{100, 100}, {107, 100}},
              {{113, 100}, {124, 100}},
              {{100, 111}, {105, 111}},
              {{113, 111}, {122, 111}}}}) {
        Canvas canvas(300, 300);
        TextPlaces places;
        canvas.settings.textPlaces = &places;
        DMOverlay overlay(OverlayType::Annotations);
        std::vector<const DMTextAnnotation*> labels;
        for (const auto& [start, end] : lines) {
            auto length = std::make_unique<DMLengthMeasurementAnnotation>(start, end, true);
            labels.push_back(&length->GetLabel());
            overlay.AddAnnotation(std::move(length));
        }
        canvas.Paint(overlay);
        for (std::size_t own = 0; own < lines.size(); ++own)
            for (std::size_t other = 0; other < lines.size(); ++other)
                EXPECT_LE(getDistance(places[labels[own]], lines[own]), getDistance(places[labels[own]], lines[other]))
                    << labels[own]->GetText() << " at " << labels[other]->GetText();
    }
}

TEST(DMGdiTextPainter, EachOfThreeParallelLengthsHasItsNumberBesideItsOwnLine) {
    for (int distance = 8; distance < 40; ++distance) {
        Canvas canvas(400, 400);
        TextPlaces places;
        canvas.settings.textPlaces = &places;
        DMOverlay overlay(OverlayType::Annotations);
        std::map<int, const DMTextAnnotation*> labels; // by the height of their lines
        for (const int y : {150, 150 + distance, 150 + 2 * distance}) {
            auto line = std::make_unique<DMLengthMeasurementAnnotation>(POINT{100, y}, POINT{300, y}, true);
            labels[y] = &line->GetLabel();
            overlay.AddAnnotation(std::move(line));
        }
        canvas.Paint(overlay);
        for (const auto& [own, label] : labels) {
            const int middle = (places[label].top + places[label].bottom) / 2;
            for (const auto& [other, otherLabel] : labels)
                EXPECT_TRUE(other == own || 3 * std::abs(middle - own) < 2 * std::abs(middle - other)) << distance;
        }
    }
}

// Each in two axes: the lower one's short axis is no size of the upper one.
TEST(DMGdiTextPainter, NumbersStayAtTheLesionThatTheyBelongTo) {
    DMOverlay overlay(OverlayType::Annotations);
    const auto measure = [&](POINT start, POINT end) {
        overlay.AddAnnotation(std::make_unique<DMLengthMeasurementAnnotation>(start, end, true));
        return &dynamic_cast<const DMLengthMeasurementAnnotation&>(*overlay.GetAnnotationList().back()).GetLabel();
    };
    Canvas canvas(300, 300);
    TextPlaces places;
    canvas.settings.textPlaces = &places;
    std::map<const DMTextAnnotation*, int> heights; // of the crossing points
    for (const int y : {100, 116, 132, 148}) {
        heights[measure({80, y}, {120, y})] = y;
        heights[measure({100, y - 7}, {100, y + 6})] = y;
    }
    canvas.Paint(overlay);
    for (const auto& [label, y] : heights)
        EXPECT_NEAR((places[label].top + places[label].bottom) / 2, y, 1.5 * places[label].Height())
            << label->GetText();
}

// 81.0 with a line through its last digit would read 81.8.
TEST(DMGdiTextPainter, NoLineRunsThroughANumberOfItsLesion) {
    constexpr double pi = std::numbers::pi;
    for (const double shortAxis : {0.0, 40.0})
        for (double angle = 0; angle < pi; angle += pi / 12) {
            DMOverlay overlay(OverlayType::Annotations);
            std::vector<QLineF> lines;
            const auto measure = [&](double direction, double length) {
                const int x = std::lround(length / 2 * std::cos(direction));
                const int y = std::lround(length / 2 * std::sin(direction));
                const POINT start{200 - x, 200 - y}, end{200 + x, 200 + y};
                lines.emplace_back(start.x, start.y, end.x, end.y);
                overlay.AddAnnotation(std::make_unique<DMLengthMeasurementAnnotation>(start, end, true));
            };
            measure(angle, 90);
            if (shortAxis > 0)
                measure(angle + pi / 2, shortAxis);
            Canvas canvas(400, 400);
            TextPlaces places;
            canvas.settings.textPlaces = &places;
            canvas.Paint(overlay);
            for (const auto& [text, place] : places) {
                const int quarter = place.Height() / 4; // of the digits' cells
                const QRectF digits = platform::ToQRect(place).adjusted(-1, quarter, 1, -quarter);
                for (const QLineF& line : lines)
                    for (const QLineF& diagonal : {QLineF(digits.topLeft(), digits.bottomRight()),
                                                   QLineF(digits.bottomLeft(), digits.topRight())})
                        EXPECT_NE(line.intersects(diagonal, nullptr), QLineF::BoundedIntersection)
                            << text->GetText() << " at " << angle;
            }
        }
}

TEST(DMGdiTextPainter, ANumberThatMakesWayIsJoinedToItsLine) {
    Canvas canvas(400, 400);
    TextPlaces places;
    canvas.settings.textPlaces = &places;
    DMOverlay overlay(OverlayType::Annotations);
    for (const int y : {200, 210})
        overlay.AddAnnotation(std::make_unique<DMLengthMeasurementAnnotation>(POINT{200, y}, POINT{225, y}, true));
    canvas.Paint(overlay);
    const auto& upper = dynamic_cast<const DMLengthMeasurementAnnotation&>(*overlay.GetAnnotationList().front());
    const RECT& moved = places[&upper.GetLabel()];
    EXPECT_NEAR((moved.top + moved.bottom) / 2, 200, 1);
    const bool isOnTheLeft = moved.right < 200;
    ASSERT_TRUE(isOnTheLeft || moved.left > 225);
    int dots = 0;
    for (int x = isOnTheLeft ? moved.right : 226; x < (isOnTheLeft ? 200 : moved.left); ++x)
        dots += canvas.image.pixelColor(x, 200) != Canvas::ground;
    EXPECT_GT(dots, 1);
}

TEST(DMGdiTextPainter, NoNumberStandsBelowALineThatItDoesNotMeasure) {
    const auto getPlace = [](std::unique_ptr<DMAnnotation> line) {
        DMOverlay overlay(OverlayType::Annotations);
        overlay.AddAnnotation(std::make_unique<DMLengthMeasurementAnnotation>(POINT{100, 60}, POINT{100, 140}, true));
        if (line)
            overlay.AddAnnotation(std::move(line));
        Canvas canvas(300, 300);
        TextPlaces places;
        canvas.settings.textPlaces = &places;
        canvas.Paint(overlay);
        const auto& length = dynamic_cast<const DMLengthMeasurementAnnotation&>(*overlay.GetAnnotationList().front());
        return places.at(&length.GetLabel());
    };
    EXPECT_GT(getPlace(nullptr).left, 100);
    constexpr POINT start{106, 98}, end{190, 98};
    const auto isBelow = [](const RECT& place) { return place.right >= 106 && place.bottom >= 98 && place.top <= 110; };
    EXPECT_FALSE(isBelow(getPlace(std::make_unique<DMLineAnnotation>(start, end, true))));
    EXPECT_FALSE(isBelow(getPlace(std::make_unique<DMArrowAnnotation>(start, end, true))));
}

TEST(DMGdiTextPainter, NoTextOfTheViewCoversANumber) {
    DMOverlay measurements(OverlayType::Annotations), texts(OverlayType::Dicom);
    measurements.AddAnnotation(std::make_unique<DMLengthMeasurementAnnotation>(POINT{0, 282}, POINT{60, 282}, true));
    texts.AddAnnotation(
        std::make_unique<DMFixedTextAnnotation>("WC: 2048", TextAlignment::Left, PointF{0, 1}, 0, true));
    Canvas canvas(300, 300);
    TextPlaces places;
    canvas.settings.textPlaces = &places;
    const auto getNumber = [&] {
        const auto& length =
            dynamic_cast<const DMLengthMeasurementAnnotation&>(*measurements.GetAnnotationList().front());
        return platform::ToQRect(places.at(&length.GetLabel()));
    };
    canvas.Paint(texts);
    const QRect text = platform::ToQRect(canvas.GetPainted());
    canvas.Paint(measurements);
    ASSERT_TRUE(getNumber().intersects(text));
    canvas.Paint({&measurements, &texts});
    EXPECT_FALSE(getNumber().intersects(text));
}

TEST(DMGdiTextPainter, ATextStaysBesideTheLesionThatItNames) {
    DMOverlay overlay(OverlayType::Annotations);
    for (const auto& [start, end] : {std::pair{POINT{100, 100}, POINT{124, 100}}, {POINT{112, 90}, POINT{112, 110}}})
        overlay.AddAnnotation(std::make_unique<DMLengthMeasurementAnnotation>(start, end, true));
    overlay.AddAnnotation(std::make_unique<DMTextAnnotation>("N1", POINT{118, 95}, true));
    Canvas canvas(300, 300);
    TextPlaces places;
    canvas.settings.textPlaces = &places;
    canvas.Paint(overlay);
    const RECT& name = places.at(dynamic_cast<const DMTextAnnotation*>(overlay.GetAnnotationList().back().get()));
    EXPECT_EQ(name.left, 118);
    EXPECT_EQ(name.top, 95);
}

using Curve = std::pair<int, int>; // from one height to another

// Of the angles of a spine's curves
std::vector<RECT> FindPlacesOfNumbers(const std::vector<Curve>& curves) {
    DMOverlay overlay(OverlayType::Annotations);
    for (const auto& [top, bottom] : curves)
        overlay.AddAnnotation(std::make_unique<DMAngleMeasurementAnnotation>(
            std::array{POINT{150, top}, POINT{210, top}, POINT{150, bottom}, POINT{210, bottom - 10}}, true));
    Canvas canvas(360, 500);
    TextPlaces places;
    canvas.settings.textPlaces = &places;
    canvas.Paint(overlay);
    std::vector<RECT> numbers;
    for (const auto& annotation : overlay.GetAnnotationList())
        numbers.push_back(places.at(&dynamic_cast<const DMAngleMeasurementAnnotation&>(*annotation).GetLabel()));
    return numbers;
}

bool IsBetween(const RECT& number, const Curve& curve) {
    const int height = (number.top + number.bottom) / 2;
    return curve.first < height && height < curve.second && number.right > 150;
}

TEST(DMGdiTextPainter, EachCurveOfASpineHasItsAngleBetweenItsOwnLines) {
    for (const Curve& second : {Curve{120, 270}, {120, 240}}) {
        const Curve first{240, 330};
        const auto numbers = FindPlacesOfNumbers({first, second});
        EXPECT_TRUE(IsBetween(numbers[0], first) && IsBetween(numbers[1], second));
        EXPECT_FALSE(IsBetween(numbers[0], second));
    }
}

TEST(DMGdiTextPainter, ACurveAroundOthersHasItsAngleBesideItsOwnLine) {
    const std::vector<Curve> curves{{60, 460}, {61, 250}, {252, 458}};
    const auto numbers = FindPlacesOfNumbers(curves);
    EXPECT_TRUE(numbers[0].right < 150 && numbers[0].top < 60 && 60 < numbers[0].bottom);
    EXPECT_TRUE(IsBetween(numbers[1], curves[1]) && IsBetween(numbers[2], curves[2]));
}

TEST(DMGdiTextPainter, NamesInARowAllStandAlikeBesideTheirPoints) {
    for (const int step : {20, 30}) {
        DMOverlay overlay(OverlayType::Annotations);
        for (int i = 1; i <= 5; ++i) {
            auto name = std::make_unique<DMTextAnnotation>("L" + std::to_string(i), POINT{100, 50 + i * step}, true);
            name->SetLogFont({.lfHeight = -24, .lfFaceName = "Verdana"});
            overlay.AddAnnotation(std::move(name));
        }
        Canvas canvas(300, 300);
        TextPlaces places;
        canvas.settings.textPlaces = &places;
        canvas.Paint(overlay);
        std::set<std::pair<int, int>> distances;
        for (const auto& annotation : overlay.GetAnnotationList()) {
            const auto& name = dynamic_cast<const DMTextAnnotation&>(*annotation);
            distances.emplace(places[&name].left - name.GetPosition().x, places[&name].top - name.GetPosition().y);
        }
        EXPECT_EQ(distances.size(), 1u) << step;
    }
}

// Letters at the edges lie on whole pixels of the image, which are large when it is enlarged.
TEST(DMGdiTextPainter, LettersAtTheEdgeStayInAnEnlargedImage) {
    Canvas canvas;
    canvas.state.SetZoomFactor(8);
    canvas.settings.offset = {-5, 50};
    canvas.Paint(DMTextAnnotation("R", {0, 0}, true));
    EXPECT_GT(canvas.GetPainted().Width(), 0);
}

TEST(DMGdiTextPainter, ANumberIsSeenAsLongAsAnEndOfItsLineIs) {
    Canvas canvas;
    TextPlaces places;
    canvas.settings.textPlaces = &places;
    const DMLengthMeasurementAnnotation line({-80, 100}, {40, 100}, true);
    canvas.Paint(line);
    const RECT& place = places[&line.GetLabel()];
    EXPECT_GT(place.left, 40);
    EXPECT_NEAR((place.top + place.bottom) / 2, 100, 1);
}

// Each takes as long as the others, however many there are.
TEST(DMGdiTextPainter, ThousandsOfTextsAtOnePointTakeNoLongerThanWhatHasRoom) {
    const auto measure = [](int texts) {
        Canvas canvas;
        DMOverlay overlay(OverlayType::Annotations);
        for (int i = 0; i < texts; ++i)
            overlay.AddAnnotation(std::make_unique<DMTextAnnotation>("a", POINT{50, 50}, true));
        const std::clock_t start = std::clock();
        canvas.Paint(overlay);
        return std::clock() - start;
    };
    measure(1);
    EXPECT_LT(measure(15'000), 10 * measure(3'000));
}

TEST(DMGdiTextPainter, FixedTextsKeepTheirPlaceInThePicture) {
    struct Place {
        TextAlignment alignment;
        PointF position;
        int left;
    };
    Canvas canvas(800, 800);
    canvas.settings.imageRect = {100, 100, 700, 700};
    const int width = platform::MeasureText(platform::ToQFont({.lfHeight = 30, .lfFaceName = "Verdana"}), "HHHH").cx;
    for (const auto& [alignment, position, left] :
         {Place{TextAlignment::Left, {0.1F, 0.2F}, 160}, Place{TextAlignment::Centered, {0.5F, 0.2F}, 400 - width / 2},
          Place{TextAlignment::Right, {0.9F, 0.2F}, 640 - width}}) {
        DMFixedTextAnnotation text("HHHH", alignment, position, tag::PatientName, true);
        text.SetLogFont({.lfHeight = 20, .lfFaceName = "Verdana"});
        canvas.Paint(text);
        const RECT painted = canvas.GetPainted();
        EXPECT_NEAR(painted.left, left, 4);
        EXPECT_NEAR(painted.right, left + width, 4);
        EXPECT_GE(painted.top, 220);
        EXPECT_LE(painted.bottom, 250);
    }
}

// Beyond a small picture, if need be
TEST(DMGdiTextPainter, FixedTextsDoNotTouchEachOther) {
    const auto countLines = [](SIZE view, const std::vector<std::pair<TextAlignment, PointF>>& places) {
        DMOverlay overlay(OverlayType::Dicom);
        for (const auto& [alignment, position] : places) {
            auto text = std::make_unique<DMFixedTextAnnotation>("HHHHHHHH", alignment, position, 0, true);
            text->SetLogFont({.lfHeight = -8, .lfFaceName = "Verdana"});
            overlay.AddAnnotation(std::move(text));
        }
        Canvas canvas(view.cx, view.cy);
        canvas.settings.imageRect = {view.cx / 2 - 20, 0, view.cx / 2 + 20, view.cy};
        canvas.Paint(overlay);
        int count = 0;
        bool wasPainted = false;
        for (int y = 0; y < view.cy; ++y) {
            bool isPainted = false;
            for (int x = 0; x < view.cx; ++x)
                isPainted = isPainted || canvas.image.pixelColor(x, y) != Canvas::ground;
            count += isPainted && !wasPainted;
            wasPainted = isPainted;
        }
        return count;
    };
    using enum TextAlignment;
    EXPECT_EQ(countLines({160, 200}, {{Left, {0, 0}},
                                      {Left, {0, 0.02F}},
                                      {Left, {0, 0.04F}},
                                      {Left, {0, 0.97F}},
                                      {Left, {0, 0.95F}},
                                      {Left, {0, 0.93F}}}),
              6);
    const std::vector<std::pair<TextAlignment, PointF>> row{{Left, {0, 0}}, {Centered, {0.5F, 0}}, {Right, {1, 0}}};
    EXPECT_EQ(countLines({400, 200}, row), 1);
    EXPECT_EQ(countLines({150, 200}, row), 2);
    EXPECT_EQ(countLines({100, 200}, row), 3);
}

TEST(DMGdiTextPainter, TheNavigatorCoversNoDigit) {
    Canvas canvas;
    const DMFixedTextAnnotation window("WW: 1500", TextAlignment::Right, {1, 0}, 0, true);
    canvas.state.ShowNavigator(true);
    canvas.Paint(window);
    EXPECT_LE(canvas.GetPainted().right, 200 - DMViewPortPresentationState::navigatorWidth);
}

TEST(DMGdiTextPainter, NumbersAreNotCutOffAtTheEdge) {
    Canvas canvas;
    canvas.settings.offset = {2, 2};
    DMTextAnnotation label("120.0 mm", {100, 100}, true);
    canvas.Paint(label);
    const RECT whole = canvas.GetPainted();
    for (const POINT position : {POINT{190, 100}, POINT{100, 195}, POINT{197, 197}}) {
        label.SetPosition(position);
        canvas.Paint(label);
        const RECT painted = canvas.GetPainted();
        EXPECT_EQ(painted.Width(), whole.Width());
        EXPECT_EQ(painted.Height(), whole.Height());
        EXPECT_LE(painted.right, 198);
        EXPECT_LE(painted.bottom, 198);
    }
    for (const POINT outside : {POINT{300, 100}, POINT{-12, 100}, POINT{100, -5}}) {
        label.SetPosition(outside);
        canvas.Paint(label);
        EXPECT_EQ(canvas.GetPainted(), RECT{}) << "A label outside does not come in, nor a part of it.";
    }
}

// "Full weight only after the CT, not before it" must not end with the CT.
TEST(DMGdiTextPainter, TextsWiderThanThePictureLoseNothing) {
    const auto countPainted = [](const QImage& image) {
        int count = 0;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                count += image.pixelColor(x, y) != Canvas::ground;
        return count;
    };
    DMTextAnnotation text("No fracture yet. Full weight only after the CT, not before it", {0, 0}, true);
    Canvas wide(800, 200);
    wide.settings.imageRect = {0, 0, 200, 200};
    wide.Paint(text);
    const int whole = countPainted(wide.image);
    for (const POINT position : {POINT{2, 2}, POINT{195, 100}, POINT{100, 195}, POINT{100, 100}}) {
        text.SetPosition(position);
        TextPlaces places;
        Canvas canvas;
        canvas.settings.textPlaces = &places;
        canvas.Paint(text);
        EXPECT_NEAR(countPainted(canvas.image), whole, whole / 50.0);
        const RECT painted = canvas.GetPainted(), place = places[&text];
        EXPECT_NEAR(painted.right, place.right, 3) << "where the mouse finds it";
        EXPECT_NEAR(painted.bottom, place.bottom, 3);
    }
}

TEST(DMGdiTextPainter, ALongTextMakesWayForTheNumbersOfLengths) {
    DMOverlay overlay(OverlayType::Annotations);
    const auto add = [&](std::unique_ptr<DMAnnotation> annotation) {
        overlay.AddAnnotation(std::move(annotation));
        return overlay.GetAnnotationList().back().get();
    };
    std::string manyWords;
    for (int i = 0; i < 30; ++i)
        manyWords += "word ";
    const auto* const text = add(std::make_unique<DMTextAnnotation>(manyWords, POINT{10, 40}, true));
    std::vector<const DMAnnotation*> lengths;
    for (const int y : {50, 90})
        lengths.push_back(add(std::make_unique<DMLengthMeasurementAnnotation>(POINT{20, y}, POINT{60, y}, true)));
    Canvas canvas(200, 400);
    TextPlaces together;
    canvas.settings.textPlaces = &together;
    canvas.Paint(overlay);
    const auto getLetters = [&](const DMAnnotation* annotation) { // without the space around them
        return platform::ToQRect(together[dynamic_cast<const DMTextAnnotation*>(annotation)]).adjusted(0, 2, 0, -2);
    };
    for (const auto* const length : lengths) {
        const auto* const number = &dynamic_cast<const DMLengthMeasurementAnnotation*>(length)->GetLabel();
        TextPlaces alone;
        canvas.settings.textPlaces = &alone;
        canvas.Paint(*length);
        EXPECT_EQ(together[number], alone[number]);
        EXPECT_FALSE(getLetters(number).intersects(getLetters(text)));
    }
}

TEST(DMGdiTextPainter, LettersMayBeLargerThanTheView) {
    Canvas canvas;
    DMTextAnnotation text("mmmm", {50, 50}, true);
    for (const int height : {20'000, 400}) {
        text.SetLogFont({.lfHeight = height, .lfFaceName = "Verdana"});
        canvas.Paint(text);
    }
    EXPECT_GT(canvas.GetPainted().Width(), 100);
}

TEST(DMGdiTextPainter, WritesAllAlphabets) {
    Canvas canvas;
    const auto draw = [&](const std::string& text) {
        canvas.Paint(DMTextAnnotation(text, {20, 20}, true));
        return canvas.image;
    };
    const QImage missing = draw("\U0010FFFD"); // no font has this private character
    for (const char* letter : {"ß", "Ω", "Ж", "ש", "م", "ท", "अ", "山", "あ", "김"})
        EXPECT_NE(draw(letter), missing) << letter;
}
