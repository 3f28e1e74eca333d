#include "LumedraDataModel/Hanging/DealDisplaySets.h"

#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"
#include "StudyDataModel/TreeBuilder.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <dcmtk/dcmdata/dcdatset.h>
#include <dcmtk/dcmdata/dcdeftag.h>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

using Names = std::vector<std::string>;

// A study whose series are called "a", "b" and so on. What a viewport begins with is called "a1" for the first image of
// the first series.
class DealDisplaySetsTest : public testing::Test {
protected:
    void AddSeries(const char* modality, int imageCount, const char* imageType = "", const char* orientation = "") {
        const std::string name(1, static_cast<char>('a' + study.GetChildren().size()));
        auto& series = Add(study, {{tag::Modality, modality}, {tag::SeriesDescription, name.c_str()}});
        for (int number = imageCount; number > 0; --number) {
            auto image = LoadedImage({{tag::ImageType, imageType}, {tag::ImageOrientationPatient, orientation}});
            image->SetAttributeValue(tag::Modality, modality);
            image->SetAttributeValue(tag::InstanceNumber, std::to_string(number));
            series.AddChild(std::move(image));
        }
        workList.SetSelected(true, false, true);
    }
    void Hang(const DMHangingProtocol& protocol) {
        protocols.RemoveAllHangingProtocols();
        protocols.AddHangingProtocol(protocol);
        protocols.SelectHangingProtocol(0);
        manager.BuildDisplaySets({0, 1, 2});
    }
    void LoadSeries(std::size_t index) {
        DMDisplaySetManager::DisplaySets changed;
        for (const auto& image : study.GetChildren().at(index)->GetChildren())
            manager.AddImageToDisplaySets(dynamic_cast<DMImage*>(image.get()), changed);
    }

    Names GetDeal(ImagesToCome images = ImagesToCome::None) {
        Names names;
        for (const auto& monitor : DealDisplaySets(manager, images))
            for (const auto& dealt : monitor) {
                names.push_back(dealt.displaySet ? ValueOf(*dealt.displaySet->GetSeries(), tag::SeriesDescription)
                                                 : "");
                if (dealt.firstFrame)
                    names.back() += ValueOf(*dealt.firstFrame->GetImage(), tag::InstanceNumber).back();
            }
        return names;
    }
    static std::string ValueOf(const DMDicomTreeElement& element, std::uint32_t tag) {
        return element.GetAttributeValue(tag).value();
    }

    DMWorkList workList;
    DMDicomTreeElement& study = Add(Add(workList), {{tag::StudyDate, "20240115"}});
    DMHangingProtocolManager protocols;
    DMPictorialIndexConfiguration pictorialIndex;
    DMDisplaySetManager manager{workList, protocols, pictorialIndex};
};

} // namespace

TEST_F(DealDisplaySetsTest, GridsShowAllThatThereIs) {
    struct Case {
        const char* what;
        std::vector<std::pair<const char*, int>> series;
        DMTileMatrix tiles;
        Names viewPorts;
    };
    const Case cases[] = {
        {"stacks stay together", {{"CT", 3}, {"CT", 2}, {"CT", 1}}, {}, {"a", "b", "c", ""}},
        {"radiographs do not", {{"CR", 5}}, {}, {"a", "a2", "a3", "a4"}},
        {"but each series comes first", {{"DX", 2}, {"DX", 3}}, {}, {"a", "b", "a2", "b2"}},
        {"localizers come last", {{"CT", 2}, {"CT", 9}, {"CT", 8}, {"CR", 1}}, {}, {"b", "c", "d", "a"}},
        {"tiles show several at once", {{"CR", 7}}, {1, 3}, {"a", "a4", "a7", ""}},
        {"reports have a window of their own", {{"SR", 1}, {"US", 1}}, {}, {"b", "", "", ""}},
    };
    for (const auto& [what, series, tiles, viewPorts] : cases) {
        study.RemoveAllChildren();
        for (const auto& [modality, count] : series)
            AddSeries(modality, count);
        DMHangingProtocolMonitorViewPort viewPort;
        viewPort.tileMatrix = tiles;
        const DMHangingProtocolMonitor monitor(true, 1, 2, true, {viewPort, viewPort});
        Hang({{monitor, monitor}, what});
        for (std::size_t index = 0; index < series.size(); ++index)
            LoadSeries(index);
        EXPECT_EQ(GetDeal(), viewPorts) << what;
    }
}

TEST_F(DealDisplaySetsTest, TilesShowAWholeSeriesBesideOneOfItsRadiographs) {
    const DMHangingProtocolMonitorViewPort single;
    auto tiled = single;
    tiled.tileMatrix = {2, 2};
    const auto show = [&] {
        Hang({{{true, 1, 1, true, {single}}, {true, 1, 1, true, {tiled}}}, "Tiles"});
        LoadSeries(0);
        return GetDeal();
    };
    AddSeries("MG", 2);
    for (const auto& image : study.GetChildren().front()->GetChildren()) {
        image->SetAttributeValue(tag::ViewPosition, "CC");
        image->SetAttributeValue(tag::ImageLaterality, ValueOf(*image, tag::InstanceNumber).back() == '1' ? "L" : "R");
    }
    EXPECT_THAT(show(), ElementsAre("a2", "a")) << "the right breast comes first, but not to tiles with both";

    tiled.mDisplayCriteria.SetCriteria({{tag::SeriesDescription, CriteriumOperator::IsEqual, {"another"}}});
    for (const auto& [count, inTiles] : {std::pair(4, "a"), {5, "a2"}}) {
        study.RemoveAllChildren();
        AddSeries("DX", count);
        EXPECT_THAT(show(), ElementsAre("a", inTiles)) << count;
    }
}

TEST_F(DealDisplaySetsTest, TheFirstSlicesOfAScintigramThatIsStillComingStayTogether) {
    AddSeries("NM", 60);
    Hang({{{true, 1, 3, true}}, "1 X 3"});
    DMDisplaySetManager::DisplaySets changed;
    for (const int index : {0, 1})
        manager.AddImageToDisplaySets(
            dynamic_cast<DMImage*>(study.GetChildren().front()->GetChildren().at(index).get()), changed);
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("a", "", ""));
}

TEST_F(DealDisplaySetsTest, ViewPortsThatDifferShareNothing) {
    for (int count = 0; count < 3; ++count)
        AddSeries("CT", 2);
    const DMHangingProtocolMonitorViewPort bones;
    auto lungs = bones;
    lungs.mViewPortPresentationState.SetWindowLevel(-500, 1500);
    Hang({{{true, 2, 2, true, {bones, lungs, bones, lungs}}, {false, 1, 1, true, {bones}}, {true, 1, 1, true, {bones}}},
          "CT"});
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("a", "a", "b", "b", "c"));
}

// Also before they have come
TEST_F(DealDisplaySetsTest, ViewPortsThatDifferLeaveNoRadiographOut) {
    const DMHangingProtocolMonitorViewPort plain;
    auto bones = plain, tiled = plain;
    bones.mViewPortPresentationState.SetWindowLevel(1500, 2500);
    tiled.tileMatrix = {2, 2};
    using ViewPorts = std::vector<DMHangingProtocolMonitorViewPort>;
    struct Case {
        const char* what;
        std::vector<std::pair<const char*, int>> series;
        ViewPorts viewPorts;
        Names expected, loaded;
    };
    const Case cases[] = {
        {"two views", {{"DX", 1}, {"DX", 1}}, {bones, plain}, {"a", "b"}, {"a", "b"}},
        {"in one series", {{"DX", 2}}, {bones, plain}, {"a", "a"}, {"a", "a2"}},
        {"beside tiles", {{"DX", 1}, {"DX", 1}}, {tiled, plain}, {"a", "b"}, {"a", "b"}},
        {"more than the tiles have", {{"DX", 5}}, {tiled, plain}, {"a", "a"}, {"a", "a5"}},
        {"a single one", {{"DX", 1}}, {bones, plain}, {"a", "a"}, {"a", "a"}},
        {"room for each in both", {{"DX", 1}, {"DX", 1}}, {bones, plain, bones, plain}, {"a", "a", "b", "b"}, {}},
        {"a stack keeps both windows", {{"CT", 9}, {"DX", 1}}, {bones, plain}, {"a", "a"}, {"a", "a"}},
    };
    for (const auto& [what, series, viewPorts, expected, loaded] : cases) {
        SCOPED_TRACE(what);
        study.RemoveAllChildren();
        for (const auto& [modality, count] : series)
            AddSeries(modality, count);
        Hang({{{true, 1, static_cast<int>(viewPorts.size()), true, viewPorts}}, "Own"});
        EXPECT_EQ(GetDeal(ImagesToCome::Expected), expected);
        for (std::size_t index = 0; index < series.size(); ++index)
            LoadSeries(index);
        EXPECT_EQ(GetDeal(), loaded.empty() ? expected : loaded);
    }
}

TEST_F(DealDisplaySetsTest, AnOldStudyDoesNotPassForTheNewest) {
    AddSeries("CT", 2);
    auto& old = Add(*study.GetParent(), {{tag::StudyDate, "20200115"}});
    Add(old, {{tag::Modality, "CT"}, {tag::SeriesDescription, "old"}}).AddChild(LoadedImage());
    workList.SetSelected(true, false, true);
    const auto makeViewPort = [](const char* description) {
        const DMCriterium criterium(tag::SeriesDescription, CriteriumOperator::IsEqual, {description});
        return DMHangingProtocolMonitorViewPort(DMCriteriumCollection("", {criterium}));
    };
    Hang({{{true, 1, 3, true, {makeViewPort("a"), makeViewPort("old"), makeViewPort("old")}}}, "CT"});
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("a", "", "old"));
}

TEST_F(DealDisplaySetsTest, GridsGoOnWithOlderStudiesThatWereChosenToo) {
    AddSeries("CT", 2);
    AddSeries("CR", 2);
    auto& old = Add(*study.GetParent(), {{tag::StudyDate, "20200115"}});
    auto& oldSeries = Add(old, {{tag::Modality, "CT"}, {tag::SeriesDescription, "old"}});
    oldSeries.AddChild(LoadedImage());
    workList.SetSelected(true, false, true);
    Hang({{{true, 2, 3, true}}, "2 X 3"});
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("a", "b", "old", "", "", ""));
    LoadSeries(0);
    LoadSeries(1);
    EXPECT_THAT(GetDeal(ImagesToCome::None), ElementsAre("a", "b", "b2", "", "", ""));
    DMDisplaySetManager::DisplaySets changed;
    manager.AddImageToDisplaySets(dynamic_cast<DMImage*>(oldSeries.GetChildren().front().get()), changed);
    EXPECT_THAT(GetDeal(ImagesToCome::None), ElementsAre("a", "b", "b2", "old", "", ""));

    Hang({{{true, 1, 2, true}}, "1 X 2"});
    manager.AddImageToDisplaySets(dynamic_cast<DMImage*>(oldSeries.GetChildren().front().get()), changed);
    EXPECT_THAT(GetDeal(ImagesToCome::None), ElementsAre("", "old")) << "the newest study could not be loaded";
}

// Whoever adds a radiograph to a CT with many series wants to see it.
TEST_F(DealDisplaySetsTest, EachStudyThatWasChosenHasAPlaceInAGrid) {
    for (int count = 0; count < 6; ++count)
        AddSeries("CT", 2);
    for (const char* const name : {"old", "older"}) {
        auto& other = Add(*study.GetParent(), {{tag::StudyDate, name == std::string("old") ? "20200115" : "20190115"}});
        Add(other, {{tag::Modality, "CR"}, {tag::SeriesDescription, name}}).AddChild(LoadedImage());
    }
    workList.SetSelected(true, false, true);
    Hang({{{true, 2, 2, true}}, "2 X 2"});
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("a", "b", "older", "old"));
    Hang({{{true, 1, 1, true}}, "1 X 1"});
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("a"));
}

TEST_F(DealDisplaySetsTest, AStudyWithAPlaceOfItsOwnTakesNoneOfTheNewest) {
    for (int count = 0; count < 3; ++count)
        AddSeries("MR", 2);
    const auto addStudy = [&](const char* date, const char* name) {
        auto& other = Add(*study.GetParent(), {{tag::StudyDate, date}});
        Add(other, {{tag::Modality, "MR"}, {tag::SeriesDescription, name}}).AddChild(LoadedImage());
        workList.SetSelected(true, false, true);
    };
    const DMCriterium isPrior(tag::StudyDate, CriteriumOperator::IsEqual, {"SecondMostRecent"});
    const DMHangingProtocolMonitorViewPort newest, prior(DMCriteriumCollection("", {isPrior}));
    const DMHangingProtocol protocol({{true, 2, 2, true, {newest, prior, newest, newest}}}, "MR");
    addStudy("20200115", "old");
    Hang(protocol);
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("a", "old", "b", "c"));
    addStudy("20190115", "older");
    Hang(protocol);
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("a", "old", "b", "older")) << "it has none";
}

// Who was called back after a screening is compared with that, and sees nothing else in its place until it has come.
TEST_F(DealDisplaySetsTest, AMagnifiedPartOfAnEarlierBreastGivesWayToTheWholeOneOfAnOlderStudy) {
    std::vector<DMImage*> images;
    for (const auto& [name, date, magnification] :
         {std::tuple("new", "20240115", "1"), {"magnified", "20230115", "1.8"}, {"whole", "20230105", "1"}}) {
        auto& series = Add(Add(*study.GetParent(), {{tag::StudyDate, date}}),
                           {{tag::Modality, "MG"}, {tag::SeriesDescription, name}});
        auto image = LoadedImage({{tag::ImageLaterality, "L"}, {tag::ViewPosition, "CC"}});
        image->GetDataset()->GetDcmDataset()->putAndInsertString(DCM_EstimatedRadiographicMagnificationFactor,
                                                                 magnification);
        images.push_back(image.get());
        series.AddChild(std::move(image));
    }
    workList.SetSelected(true, false, true);
    const DMCriteriumCollection earlierLeftBreast("",
                                                  {{tag::StudyDate, CriteriumOperator::IsEqual, {"SecondMostRecent"}},
                                                   {tag::ViewPosition, CriteriumOperator::Contains, {"LCC"}}});
    Hang({{{true, 1, 1, true, {DMHangingProtocolMonitorViewPort(earlierLeftBreast)}}}, "MG"});
    DMDisplaySetManager::DisplaySets changed;
    manager.AddImageToDisplaySets(images[0], changed);
    manager.AddImageToDisplaySets(images[1], changed);
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre(""));
    EXPECT_THAT(GetDeal(ImagesToCome::None), ElementsAre("magnified")) << "the only one there is";
    manager.AddImageToDisplaySets(images[2], changed);
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("whole"));
}

TEST_F(DealDisplaySetsTest, AnEarlierKneeWaitsForThatOfTodayWhichTellsTheSide) {
    std::vector<DMImage*> images;
    for (const auto& [name, date, side] :
         {std::tuple("new", "20240115", "R"), {"left", "20230115", "L"}, {"right", "20230115", "R"}}) {
        auto& series = Add(Add(*study.GetParent(), {{tag::StudyDate, date}}),
                           {{tag::Modality, "DX"}, {tag::SeriesDescription, name}});
        auto image = LoadedImage({{tag::ImageLaterality, side}});
        images.push_back(image.get());
        series.AddChild(std::move(image));
    }
    workList.SetSelected(true, false, true);
    const DMCriterium isPrior(tag::StudyDate, CriteriumOperator::IsEqual, {"SecondMostRecent"});
    Hang({{{true, 1, 1, true, {DMHangingProtocolMonitorViewPort(DMCriteriumCollection("", {isPrior}))}}}, "DX"});
    DMDisplaySetManager::DisplaySets changed;
    for (const std::size_t next : {1, 0}) {
        manager.AddImageToDisplaySets(images[next], changed);
        EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre(""));
    }
    manager.AddImageToDisplaySets(images[2], changed);
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("right"));
}

// The type of an image is known when it has come, and so are its view and its plane.
TEST_F(DealDisplaySetsTest, ViewPortsLeaveASeriesWhenAllOfItHasComeInVain) {
    AddSeries("CT", 1, "LOCALIZER");
    AddSeries("CT", 2, "AXIAL");
    DMCriteriumCollection axial;
    axial.AddCriterium({tag::ImageType, CriteriumOperator::IsEqual, {"AXIAL"}});
    Hang({{{true, 1, 1, true, {DMHangingProtocolMonitorViewPort(axial)}}}, "CT"});
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("a"));
    EXPECT_THAT(GetDeal(ImagesToCome::None), ElementsAre(""));
    LoadSeries(0);
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("b"));
    EXPECT_THAT(GetDeal(ImagesToCome::None), ElementsAre("")) << "none is of this type";
    LoadSeries(1);
    EXPECT_THAT(GetDeal(ImagesToCome::None), ElementsAre("b"));
}

TEST_F(DealDisplaySetsTest, APlaneThatIsMissingLeavesItsRoomToAnotherStack) {
    const auto makeViewPort = [](ImagePlane plane, const char* modality = nullptr) {
        DMCriteriumCollection criteria("", {{tag::ImagePlane, CriteriumOperator::IsEqual, {GetPlaneName(plane)}}});
        if (modality)
            criteria.AddCriterium({tag::Modality, CriteriumOperator::IsEqual, {modality}});
        return DMHangingProtocolMonitorViewPort(criteria);
    };
    for (std::size_t series = 0; series < 3; ++series)
        AddSeries("MR", 2, "", "1\\0\\0\\0\\1\\0");
    Hang({{{true,
            1,
            3,
            true,
            {makeViewPort(ImagePlane::Coronal), makeViewPort(ImagePlane::Axial),
             makeViewPort(ImagePlane::Sagittal, "MR")}}},
          "MR"});
    for (std::size_t series = 0; series < 3; ++series)
        LoadSeries(series);
    EXPECT_THAT(GetDeal(ImagesToCome::Expected), ElementsAre("", "a", ""));
    EXPECT_THAT(GetDeal(ImagesToCome::None), ElementsAre("b", "a", "")) << "this one wants something else besides";
}
