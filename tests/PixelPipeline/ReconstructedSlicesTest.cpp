#include "PixelPipeline/SmallImage.h"
#include "StudyDataModel/Annotations/DMPositionOverlay.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/Images/Slice.h"

#include <gmock/gmock.h>

namespace {

const std::string axial = "1\\0\\0\\0\\1\\0", coronal = "1\\0\\0\\0\\0\\-1", sagittal = "0\\1\\0\\0\\0\\-1";

std::unique_ptr<DMDataset> Tomogram(const std::string& kind, const std::vector<std::string>& orientations,
                                    const std::string& spacing, const Words& slices) {
    auto dataset = GrayImage(1, 1, Words(4),
                             {{tag::NumberOfFrames, "4"},
                              {tag::Modality, "NM"},
                              {tag::ImageType, "ORIGINAL\\PRIMARY\\" + kind + "\\EMISSION"},
                              {tag::SpacingBetweenSlices, spacing}});
    for (const auto& orientation : orientations) {
        DMDataset detector;
        detector.SetValue(tag::ImagePositionPatient, "-10\\-20\\30.5");
        detector.SetValue(tag::ImageOrientationPatient, orientation);
        dataset->AddSequenceItem(tag::DetectorInformationSequence, detector);
    }
    if (!slices.empty())
        PutWords(*dataset, tag::SliceVector, slices);
    return dataset;
}

} // namespace

TEST(ReconstructedSlices, FollowTheFirstOneAtTheirDistance) {
    using Place = std::optional<DMVector3d>;
    const Place first = DMVector3d(-10, -20, 30.5), none;
    const struct {
        const char* what;
        std::string kind;
        std::vector<std::string> orientations; // of each detector
        std::string spacing;
        Words slices;
        std::vector<Place> places;
    } cases[] = {
        {"upwards",
         "RECON TOMO",
         {axial},
         "4",
         {1, 2, 3, 4},
         {first, DMVector3d(-10, -20, 34.5), DMVector3d(-10, -20, 38.5), DMVector3d(-10, -20, 42.5)}},
        {"downwards, without numbers",
         "RECON TOMO",
         {axial},
         "-4",
         {},
         {first, DMVector3d(-10, -20, 26.5), DMVector3d(-10, -20, 22.5), DMVector3d(-10, -20, 18.5)}},
        {"backwards, by two detectors",
         "RECON TOMO",
         {coronal, coronal},
         "4",
         {1, 2, 3, 4},
         {first, DMVector3d(-10, -16, 30.5), DMVector3d(-10, -12, 30.5), DMVector3d(-10, -8, 30.5)}},
        {"two phases",
         "RECON GATED TOMO",
         {sagittal},
         "4",
         {1, 1, 2, 2},
         {first, first, DMVector3d(-14, -20, 30.5), DMVector3d(-14, -20, 30.5)}},
        {"phases without numbers", "RECON GATED TOMO", {axial}, "4", {}, {none, none, none, none}},
        {"no distance", "RECON TOMO", {axial}, "", {1, 2, 3, 4}, {first, none, none, none}},
        {"detectors that disagree", "RECON TOMO", {axial, coronal}, "4", {1, 2, 3, 4}, {first, none, none, none}},
        {"projections", "TOMO", {coronal}, "4", {}, {none, none, none, none}},
        {"from the front and from behind", "WHOLE BODY", {coronal}, "", {}, {none, none, none, none}},
    };
    for (const auto& [what, kind, orientations, spacing, slices, places] : cases) {
        LoadedFrame frame(Tomogram(kind, orientations, spacing, slices));
        std::vector<Place> found;
        for (const auto& shown : *frame.GetImage().GetFrameList())
            found.push_back(shown->GetSlice().position);
        EXPECT_EQ(found, places) << what;
    }
}

TEST(ReconstructedSlices, TellLeftAndRight) {
    const struct {
        const char *kind, *left;
        std::string orientation;
    } cases[] = {{"RECON TOMO", "R", axial}, {"RECON TOMO", "A", sagittal}, {"TOMO", "", axial}};
    for (const auto& [kind, left, orientation] : cases) {
        const LoadedFrame frame(Tomogram(kind, {orientation}, "4", {1, 2, 3, 4}));
        const DMPositionOverlay letters(frame.GetFrame(), {}, {});
        EXPECT_EQ(dynamic_cast<const DMTextAnnotation&>(*letters.GetAnnotationList().front()).GetText(), left);
    }
}
