#include "StudyDataModel/Annotations/DMScoutLineCalculator.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/LoadedImage.h"

#include <gtest/gtest.h>

namespace {

struct Plane {
    std::string position, orientation, spacing, rows = "100", columns = "200", modality = "MR";
};

class TestFrame {
public:
    explicit TestFrame(const Plane& plane)
        : image(LoadedImage({{tag::ImagePositionPatient, plane.position},
                             {tag::ImageOrientationPatient, plane.orientation},
                             {tag::PixelSpacing, plane.spacing},
                             {tag::Rows, plane.rows},
                             {tag::Columns, plane.columns},
                             {tag::ImageType, "ORIGINAL\\PRIMARY\\LOCALIZER"}})),
          frame(image.get(), 1) {
        image->SetAttributeValue(tag::Modality, plane.modality);
    }
    operator const DMFrame*() const { return &frame; }

private:
    std::unique_ptr<DMImage> image;
    DMFrame frame;
};

using Corners = std::array<PointF, 4>;

const Plane coronal{"-100\\0\\100", "1\\0\\0\\0\\0\\-1", "0.5\\0.5"};

} // namespace

TEST(DMScoutLineCalculator, SliceAcrossTheLocalizerIsALine) {
    const DMScoutLineCalculator calculator(TestFrame{coronal});
    const TestFrame axial({"-50\\-30\\10", "1\\0\\0\\0\\1\\0", "0.5\\0.25"});
    EXPECT_EQ(calculator.ComputeScoutLine(axial), (Corners{{{100, 180}, {200, 180}, {200, 180}, {100, 180}}}));
}

TEST(DMScoutLineCalculator, SliceAtAnAngleIsWhereItCutsTheLocalizer) {
    const char* const tilted = "1\\0\\0\\0\\0.8\\0.6"; // 60 mm higher at its back than at its front
    const struct {
        const char *what, *position, *orientation, *modality;
        float row;
    } cases[] = {
        {"upright", "-50\\-40\\40", "1\\0\\0\\0\\1\\0", "MR", 120},
        {"in its middle", "-50\\-40\\10", tilted, "MR", 120},
        {"near its front", "-50\\-20\\10", tilted, "MR", 150},
        {"behind the localizer: its front is nearest", "-50\\20\\10", tilted, "MR", 180},
        {"before it: its back is", "-50\\-120\\10", tilted, "MR", 60},
        {"likewise, though not quite straight", "-50\\20\\40", "1\\-0.001\\0\\0.001\\1\\0", "MR", 120},
        {"in a shadow its middle", "-50\\20\\10", tilted, "CT", 120},
    };
    for (const auto& [what, position, orientation, modality, row] : cases) {
        Plane plane = coronal;
        plane.modality = modality;
        const TestFrame slice({position, orientation, "1\\1", "100", "100"});
        const auto cut = DMScoutLineCalculator(TestFrame(plane)).ComputeCut(slice);
        for (const auto& end : cut)
            EXPECT_NEAR(end.y, row, 0.01) << what;
        EXPECT_NEAR(std::abs(cut[0].x - cut[1].x), 200, 0.01) << what;
    }
}

TEST(DMScoutLineCalculator, ParallelSliceKeepsItsShapeAtAnyDistance) {
    const DMScoutLineCalculator calculator(TestFrame({"0\\0\\0", "1\\0\\0\\0\\1\\0", "0.8\\0.4"}));
    for (const char* position : {"8\\8\\0", "8\\8\\50"}) {
        const TestFrame slice({position, "1\\0\\0\\0\\1\\0", "0.8\\0.4", "10", "20"});
        EXPECT_EQ(calculator.ComputeScoutLine(slice), (Corners{{{20, 10}, {40, 10}, {40, 20}, {20, 20}}}));
    }
}

TEST(DMScoutLineCalculator, NeedsLoadedFramesAndKnowsItsSpacing) {
    EXPECT_THROW(DMScoutLineCalculator(nullptr), DMException);
    const DMScoutLineCalculator calculator(TestFrame{coronal});
    EXPECT_TRUE(calculator.HasPixelSpacing());
    EXPECT_THROW(calculator.ComputeScoutLine(nullptr), DMException);
    const DMFrame empty;
    EXPECT_THROW(calculator.ComputeScoutLine(&empty), DMException);
    EXPECT_FALSE(DMScoutLineCalculator(TestFrame({"0\\0\\0", "1\\0\\0\\0\\1\\0", ""})).HasPixelSpacing());
}
