#include "LumedraDataModel/Hanging/RawMammogram.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/TreeBuilder.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <gtest/gtest.h>

namespace {

// A right CC. The values are set besides.
std::unique_ptr<DMImage> Mammogram(const std::vector<std::pair<DcmTagKey, const char*>>& values = {}) {
    auto dataset = samples::Mammography({.matrix = 16}).front()();
    for (const auto& [tag, value] : values)
        dataset->putAndInsertString(tag, value);
    auto image = std::make_unique<DMImage>();
    image->SetDataset(std::make_unique<DMDataset>(std::move(dataset)));
    image->ValidateDataset();
    return image;
}

const std::pair<DcmTagKey, const char*> isRaw{DCM_PresentationIntentType, "FOR PROCESSING"};

} // namespace

TEST(RawMammogram, IsMissedUnlessItsViewIsShown) {
    const struct {
        const char* study;
        std::vector<std::pair<DcmTagKey, const char*>> other; // image beside the raw one
        bool isShown;
        std::vector<std::pair<DcmTagKey, const char*>> own = {};
    } cases[] = {
        {"finished picture", {}, true},
        {"finished picture of an additional view", {{DCM_ViewPosition, "ML"}}, true, {{DCM_ViewPosition, "ML"}}},
        {"untold side", {{DCM_ImageLaterality, ""}}, false, {{DCM_ImageLaterality, ""}}},
        {"slices of its projections", {{DCM_NumberOfFrames, "40"}}, true, {{DCM_NumberOfFrames, "9"}}},
        {"picture without slices", {}, false, {{DCM_NumberOfFrames, "9"}}},
        {"raw one only", {isRaw}, false},
        {"other side", {{DCM_ImageLaterality, "L"}}, false},
        {"other view", {{DCM_ViewPosition, "MLO"}}, false},
        {"tomosynthesis", {{DCM_NumberOfFrames, "40"}}, false},
        {"finished picture that cannot be shown", {{DCM_Rows, "60000"}, {DCM_Columns, "60000"}}, false},
    };
    for (auto [description, other, isShown, own] : cases) {
        own.push_back(isRaw);
        DMWorkList workList;
        auto& study = Add(Add(workList));
        auto& rawSeries = Add(study, {{tag::Modality, "MG"}});
        rawSeries.AddChild(Mammogram(own));
        const auto& raw = dynamic_cast<const DMImage&>(*rawSeries.GetChildren().front());
        auto& series = Add(study, {{tag::Modality, "MG"}});
        series.AddChild(Mammogram(other));
        EXPECT_EQ(IsRawOfShownMammogram(raw), isShown) << description;
        EXPECT_FALSE(IsRawOfShownMammogram(dynamic_cast<const DMImage&>(*series.GetChildren().front()))) << description;
    }
}
