#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"

#include "LumedraDataModel/Hanging/ImageLoadOrder.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"
#include "StudyDataModel/TreeBuilder.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using enum CriteriumOperator;
using Reports = DMDisplaySetManager::Reports;

namespace {

DMHangingProtocolMonitorViewPort ViewPort(std::vector<DMCriterium> criteria, std::int32_t sortDirection = 1) {
    DMHangingProtocolMonitorViewPort viewPort(DMCriteriumCollection("", std::move(criteria)));
    viewPort.mViewPortPresentationState.SetImageSortingData(DMImageSortingData(sortDirection));
    return viewPort;
}

// A patient with a study of two CT series, and an older one with a radiograph. The protocol has a monitor with the most
// recent axial and coronal CT, and one with the old study.
class DMDisplaySetManagerTest : public testing::Test {
protected:
    DMDisplaySetManagerTest() {
        DMHangingProtocol protocol("CT");
        const DMCriterium recent(tag::StudyDate, IsEqual, {"MostRecent"});
        protocol.AddMonitor({true,
                             1,
                             2,
                             true,
                             {ViewPort({recent, {tag::SeriesDescription, Contains, {"axial"}}}),
                              ViewPort({recent, {tag::ViewPosition, IsEqual, {"AP"}}}, 0)}});
        protocol.AddMonitor({true, 1, 1, true, {ViewPort({{tag::StudyDate, IsEqual, {"SecondMostRecent"}}})}});
        protocols.AddHangingProtocol(protocol);
        protocols.SelectHangingProtocol(0);
        workList.SetSelected(true, false, true);
    }

    DMDicomTreeElement& AddSeries(DMDicomTreeElement& study, const char* modality, const char* description,
                                  std::initializer_list<int> instanceNumbers) {
        auto& series = Add(study, {{tag::Modality, modality}, {tag::SeriesDescription, description}});
        for (const int number : instanceNumbers) {
            auto image = LoadedImage({{tag::ViewPosition, number % 2 ? "AP" : ""}});
            image->SetAttributeValue(tag::InstanceNumber, std::to_string(number));
            series.AddChild(std::move(image));
        }
        return series;
    }
    DMDisplaySet* GetDisplaySet(std::size_t monitor, std::size_t viewPort) const {
        return manager.GetHangingProtocol().GetMonitor(monitor).GetViewPortAt(viewPort).GetDisplaySet();
    }
    static DMImage* ImageOf(const DMDicomTreeElement& series, std::size_t index) {
        return dynamic_cast<DMImage*>(series.GetChildren().at(index).get());
    }

    DMWorkList workList;
    DMDicomTreeElement& patient = Add(workList);
    DMDicomTreeElement& study = Add(patient, {{tag::StudyDate, "20240115"}});
    DMDicomTreeElement& axial = AddSeries(study, "CT", "axial", {3, 1, 2});
    DMDicomTreeElement& scout = AddSeries(study, "CT", "scout", {5, 4});
    DMDicomTreeElement& notes = AddSeries(study, "KO", "notes", {1});
    DMDicomTreeElement& oldStudy = Add(patient, {{tag::StudyDate, "20200115"}});
    DMDicomTreeElement& radiograph = AddSeries(oldStudy, "CR", "thorax", {1});
    DMHangingProtocolManager protocols;
    DMPictorialIndexConfiguration pictorialIndex{{"CR"}};
    DMDisplaySetManager manager{workList, protocols, pictorialIndex};
};

} // namespace

TEST_F(DMDisplaySetManagerTest, ViewPortsGetTheFirstSeriesThatMayHaveTheirImages) {
    ASSERT_TRUE(manager.BuildDisplaySets({0, 1}));
    EXPECT_EQ(GetDisplaySet(0, 0)->GetSeries(), &axial);
    EXPECT_EQ(GetDisplaySet(0, 1)->GetSeries(), &axial) << "view positions are not known yet";
    EXPECT_EQ(GetDisplaySet(1, 0)->GetSeries(), &radiograph);
    EXPECT_THAT(manager.GetAllDisplaySets(Reports::Included), SizeIs(3 + 2 + 2)) << "with those for left-over images";

    ASSERT_TRUE(manager.BuildDisplaySets({0}));
    EXPECT_EQ(GetDisplaySet(1, 0), nullptr);
    workList.SetSelected(false, false, true);
    EXPECT_FALSE(manager.BuildDisplaySets({0, 1}));
    EXPECT_EQ(GetDisplaySet(0, 0)->GetSeries(), &axial) << "viewports still show it";
}

TEST_F(DMDisplaySetManagerTest, ImagesFindTheirDisplaySets) {
    manager.BuildDisplaySets({0, 1});
    DMDisplaySetManager::DisplaySets changed;
    EXPECT_TRUE(manager.AddImageToDisplaySets(ImageOf(axial, 0), changed));
    EXPECT_THAT(changed, ElementsAre(GetDisplaySet(0, 0), GetDisplaySet(0, 1)));
    EXPECT_FALSE(manager.AddImageToDisplaySets(ImageOf(axial, 2), changed)) << "not the first image any more";
    EXPECT_THAT(changed, ElementsAre(GetDisplaySet(0, 0)));
    EXPECT_TRUE(manager.AddImageToDisplaySets(ImageOf(scout, 1), changed));
    ASSERT_THAT(changed, SizeIs(1));
    EXPECT_TRUE(changed[0]->IsLeftOver());
    for (int time = 0; time < 2; ++time)
        EXPECT_TRUE(manager.AddImageToDisplaySets(ImageOf(radiograph, 0), changed)) << "all its thumbnails are shown";
    EXPECT_FALSE(manager.AddImageToDisplaySets(ImageOf(notes, 0), changed));
    EXPECT_THAT(changed, IsEmpty());
    EXPECT_THAT(manager.GetDisplaySets(Reports::Included), SizeIs(4));
}

TEST_F(DMDisplaySetManagerTest, ReportsCanBeLeftOut) {
    auto& reports = AddSeries(study, "SR", "reports", {1, 2});
    workList.SetSelected(true, false, true);
    manager.BuildDisplaySets({0, 1});
    DMDisplaySetManager::DisplaySets changed;
    for (std::size_t index = 0; index < 2; ++index)
        manager.AddImageToDisplaySets(ImageOf(reports, index), changed);
    ASSERT_THAT(changed, SizeIs(1));
    EXPECT_THAT(manager.GetReportDisplaySets(), testing::Contains(changed[0]));
    EXPECT_THAT(manager.GetDisplaySets(Reports::Included), testing::Contains(changed[0]));
    EXPECT_THAT(manager.GetDisplaySets(Reports::Excluded), testing::Not(testing::Contains(changed[0])));
}

TEST_F(DMDisplaySetManagerTest, DeletedImagesLeaveTheirDisplaySets) {
    workList.SetRemovalHandler([this](const auto& ancestor) { manager.ReleaseElementsBelow(ancestor); });
    manager.BuildDisplaySets({0, 1});
    DMDisplaySetManager::DisplaySets changed;
    manager.AddImageToDisplaySets(ImageOf(axial, 0), changed);
    auto* displaySet = changed.at(0);
    axial.RemoveAllChildren();
    EXPECT_TRUE(manager.ContainsDisplaySet(displaySet));
    EXPECT_EQ(displaySet->GetFrameCount(), 0u);
    study.RemoveAllChildren();
    EXPECT_FALSE(manager.ContainsDisplaySet(displaySet));
    EXPECT_EQ(GetDisplaySet(0, 0), nullptr);
    EXPECT_NE(GetDisplaySet(1, 0), nullptr);
}

TEST_F(DMDisplaySetManagerTest, ImagesAreLoadedInTheOrderInWhichTheyAreSeen) {
    AddSeries(study, "CT", "unknown", {}).SetSelected(true, false, false); // its query has failed
    manager.BuildDisplaySets({0, 1});
    const auto numbersOf = [](const Elements& images) {
        std::vector<std::string> numbers;
        for (const auto* image : images)
            numbers.push_back(image->GetParent()->GetAttributeValue(tag::SeriesDescription).value() +
                              image->GetAttributeValue(tag::InstanceNumber).value());
        return numbers;
    };
    EXPECT_THAT(numbersOf(GetImageLoadOrder(workList, manager)),
                ElementsAre("axial00001", "axial00003", "scout00005", "thorax00001", "axial00002", "scout00004"))
        << "first what is seen first, ascending and descending, then one image of each other series";
}
