#include "PixelPipeline/SmallImage.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMPositionOverlay.h"
#include "StudyDataModel/Annotations/DMScoutLinesOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Images/DMNavigatableFrameList.h"
#include "StudyDataModel/Looks/DMPresentationState.h"
#include "StudyDataModel/Sorting/DMImageSortingData.h"

#include <gmock/gmock.h>

namespace {

struct Group {
    std::uint32_t sequenceTag;
    Values values;
};

void AddGroups(DMDataset& dataset, std::uint32_t groupsTag, const std::vector<Group>& groups) {
    DMDataset frame;
    for (const auto& [sequenceTag, values] : groups) {
        DMDataset item;
        for (const auto& [tag, value] : values)
            item.SetValue(tag, value);
        frame.AddSequenceItem(sequenceTag, item);
    }
    dataset.AddSequenceItem(groupsTag, frame);
}

// Two slices of a computed tomograph, 5 mm apart, in one image. The second one has a window and a rescaling of its own.
std::unique_ptr<DMDataset> TwoSlices() {
    auto dataset = GrayImage(2, 1, {1024, 1064, 1024, 1064}, {{tag::NumberOfFrames, "2"}, {tag::Modality, "CT"}});
    AddGroups(*dataset, tag::SharedFunctionalGroupsSequence,
              {{tag::PixelMeasuresSequence, {{tag::PixelSpacing, "0.5\\0.5"}, {tag::SliceThickness, "5"}}},
               {tag::PlaneOrientationSequence, {{tag::ImageOrientationPatient, "1\\0\\0\\0\\1\\0"}}},
               {tag::PixelValueTransformationSequence, {{tag::RescaleIntercept, "-1024"}, {tag::RescaleSlope, "1"}}},
               {tag::FrameVOILUTSequence, {{tag::WindowCenter, "40"}, {tag::WindowWidth, "400"}}}});
    AddGroups(*dataset, tag::PerFrameFunctionalGroupsSequence,
              {{tag::PlanePositionSequence, {{tag::ImagePositionPatient, "0\\0\\10"}}}});
    AddGroups(*dataset, tag::PerFrameFunctionalGroupsSequence,
              {{tag::PlanePositionSequence, {{tag::ImagePositionPatient, "0\\0\\15"}}},
               {tag::MRDiffusionSequence, {{tag::DiffusionBValue, "1000"}}},
               {tag::PixelValueTransformationSequence, {{tag::RescaleIntercept, "-2048"}, {tag::RescaleSlope, "2"}}},
               {tag::FrameVOILUTSequence, {{tag::WindowCenter, "80"}, {tag::WindowWidth, "800"}}}});
    return dataset;
}

} // namespace

TEST(EnhancedImages, TellTheValuesOfTheirFrames) {
    LoadedFrame first(TwoSlices());
    const DMFrame second(&first.GetImage(), 2);
    const DMPixelPipeline firstPipeline(first.GetFrame()), secondPipeline(second);
    EXPECT_EQ(firstPipeline.GetModalityValue(0, 1), 40);
    EXPECT_EQ(secondPipeline.GetModalityValue(0, 1), 80);
    EXPECT_EQ(firstPipeline.ComputeDefaultWindow(), DMWindowLevel(40, 400));
    EXPECT_EQ(secondPipeline.ComputeDefaultWindow(), DMWindowLevel(80, 800));

    std::string position;
    second.GetInstanceProperty(tag::ImagePositionPatient, position, "");
    EXPECT_EQ(position, "0\\0\\15");
    EXPECT_EQ(first.GetFrame().GetAttributeValue(tag::ImagePositionPatient), "0\\0\\10");
    EXPECT_EQ(second.GetAttributeValue(tag::SliceThickness), "5");
    EXPECT_EQ(second.GetSlice().weighting.bValue, 1000);
}

TEST(EnhancedImages, HavePlaneWindowAndCalibration) {
    LoadedFrame frame(TwoSlices());
    DMImage& image = frame.GetImage();
    image.ComputeImagePlane();
    EXPECT_EQ(image.GetImagePlane(), ImagePlane::Axial);
    EXPECT_EQ(image.GetPresentationState()->GetWindowLevel(), DMWindowLevel(40, 400));
    DMCalibrationInfo calibration;
    EXPECT_TRUE(image.GetCalibration(calibration));
    EXPECT_EQ(calibration, DMCalibrationInfo(0.5, 0.5));
}

TEST(EnhancedImages, AreMeasuredWithTheScaleOfEachFrame) {
    auto dataset = GrayImage(1, 1, {1, 2}, {{tag::NumberOfFrames, "2"}});
    for (const char* spacing : {"1\\1", "0.5\\0.5"})
        AddGroups(*dataset, tag::PerFrameFunctionalGroupsSequence,
                  {{tag::PixelMeasuresSequence, {{tag::PixelSpacing, spacing}}}});
    LoadedFrame frame(std::move(dataset));
    DMImage& image = frame.GetImage();
    std::vector<const DMLengthMeasurementAnnotation*> lengths;
    for (const int number : {1, 2}) {
        DMCalibrationInfo calibration;
        DMFrame(&image, number).GetCalibration(calibration);
        EXPECT_EQ(calibration.spacingX, number == 1 ? 1 : 0.5);
        auto length = std::make_unique<DMLengthMeasurementAnnotation>(POINT{0, 0}, POINT{10, 0}, true);
        length->SetFrameNumber(number);
        lengths.push_back(length.get());
        image.GetAnnotationsOverlay()->AddAnnotation(std::move(length));
    }
    image.CalibrateMeasurements();
    EXPECT_EQ(lengths[0]->GetLabel().GetText(), "10.0 mm");
    EXPECT_EQ(lengths[1]->GetLabel().GetText(), "5.0 mm");
}

TEST(EnhancedImages, HaveAScoutLineForEachPlace) {
    const LoadedFrame localizer(GrayImage(100, 100, Words(10000),
                                          {{tag::ImagePositionPatient, "0\\0\\50"},
                                           {tag::ImageOrientationPatient, "1\\0\\0\\0\\0\\-1"},
                                           {tag::PixelSpacing, "1\\1"}}));
    LoadedFrame slices(TwoSlices());
    const DMFrame first(&slices.GetImage(), 1), second(&slices.GetImage(), 2);
    const DMScoutLinesOverlay overlay(&localizer.GetFrame(), slices.GetImage().GetFrameList());
    EXPECT_EQ(overlay.FindScoutLine(first)->GetStart().y, 40);
    EXPECT_EQ(overlay.FindScoutLine(second)->GetStart().y, 35);
    EXPECT_EQ(overlay.GetFrameOfScoutLine(overlay.FindScoutLine(second)), second);
}

// Annotations are stored with the number of their frame, which stays.
TEST(EnhancedImages, LeadThroughTheBodyInWhateverOrderTheirSlicesAreStored) {
    const std::string axial = "1\\0\\0\\0\\1\\0", coronal = "1\\0\\0\\0\\0\\-1";
    const struct {
        const char* what;
        std::vector<std::pair<std::string, std::string>> frames; // height and direction
        std::vector<int> order;
    } cases[] = {
        {"upwards", {{"0", axial}, {"5", axial}, {"10", axial}}, {1, 2, 3}},
        {"downwards", {{"10", axial}, {"5", axial}, {"0", axial}}, {1, 2, 3}},
        {"every other one first", {{"0", axial}, {"10", axial}, {"5", axial}, {"15", axial}}, {1, 3, 2, 4}},
        {"every other one first, downwards", {{"15", axial}, {"5", axial}, {"10", axial}, {"0", axial}}, {1, 3, 2, 4}},
        {"the last one first", {{"10", axial}, {"0", axial}, {"5", axial}}, {2, 3, 1}},
        {"two phases", {{"0", axial}, {"5", axial}, {"0", axial}, {"5", axial}}, {1, 2, 3, 4}},
        {"planes that cross", {{"5", axial}, {"0", coronal}, {"10", axial}}, {1, 2, 3}},
        {"a damaged one", {{"5", axial}, {"nan", axial}, {"0", axial}}, {1, 2, 3}},
    };
    for (const auto& [what, frames, order] : cases) {
        auto dataset = GrayImage(1, 1, Words(frames.size()), {{tag::NumberOfFrames, std::to_string(frames.size())}});
        for (const auto& [height, direction] : frames)
            AddGroups(*dataset, tag::PerFrameFunctionalGroupsSequence,
                      {{tag::PlanePositionSequence, {{tag::ImagePositionPatient, "0\\0\\" + height}}},
                       {tag::PlaneOrientationSequence, {{tag::ImageOrientationPatient, direction}}}});
        LoadedFrame image(std::move(dataset));
        for (const int direction : {0, 1}) {
            DMNavigatableFrameList shown;
            shown.SetSortMethod(DMImageSortingData(direction).CreateSortMethod());
            shown.AddFrames(*image.GetImage().GetFrameList());
            std::vector<int> numbers;
            for (const auto& frame : shown)
                numbers.push_back(frame->GetFrameNumber());
            EXPECT_EQ(numbers, order) << what;
        }
    }
}

TEST(EnhancedImages, TellLeftAndRightOfEachFrame) {
    auto dataset = GrayImage(1, 1, {1, 2}, {{tag::NumberOfFrames, "2"}});
    for (const char* cosines : {"1\\0\\0\\0\\1\\0", "-1\\0\\0\\0\\1\\0"})
        AddGroups(*dataset, tag::PerFrameFunctionalGroupsSequence,
                  {{tag::PlaneOrientationSequence, {{tag::ImageOrientationPatient, cosines}}}});
    LoadedFrame frame(std::move(dataset));
    DMPositionOverlay letters(frame.GetFrame(), {}, {});
    const auto getLeft = [&] {
        return dynamic_cast<const DMTextAnnotation&>(*letters.GetAnnotationList().front()).GetText();
    };
    EXPECT_EQ(getLeft(), "R");
    letters.Update({&frame.GetImage(), 2}, {}, {});
    EXPECT_EQ(getLeft(), "L");
}
