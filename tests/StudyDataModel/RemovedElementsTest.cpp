#include "StudyDataModel/Hanging/DMDisplaySetPresentation.h"
#include "StudyDataModel/Hanging/DMHangingProtocolMonitorViewPort.h"
#include "StudyDataModel/Hanging/DMSeriesDisplaySetContainer.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

namespace {

// A work list that is queried anew while its images are being shown and selected.
class RemovedElementsTest : public testing::Test {
protected:
    RemovedElementsTest() {
        workList.SetRemovalHandler([this](const DMDicomTreeElement& ancestor) {
            selection.ReleaseElementsBelow(ancestor);
            DMSeriesDisplaySetContainer::ReleaseElementsBelow(ancestor, containers);
            view.GetFrameList().ReleaseElementsBelow(ancestor);
        });
    }

    int Random(int count) { return std::uniform_int_distribution(0, count - 1)(generator); }
    DMDicomTreeElement* RandomElement(const std::vector<DMDicomTreeElement*>& elements) {
        return elements.empty() ? nullptr
                                : elements[static_cast<std::size_t>(Random(static_cast<int>(elements.size())))];
    }

    // As an archive answers: up to three elements at each level below the given one.
    static DMDicomTreeElement::Children Answer(int elementLevel, int count) {
        DMDicomTreeElement::Children elements;
        for (int i = 0; i < count; ++i) {
            if (elementLevel == level::Image)
                elements.push_back(LoadedImage());
            else
                elements.push_back(
                    std::make_unique<DMDicomTreeElement>(elementLevel, nullptr, Answer(elementLevel - 1, count)));
        }
        return elements;
    }

    void QueryAgain() {
        auto* element =
            Random(10) == 0 ? &workList : RandomElement(workList.GetElementsOfLevel(level::Series + Random(3)));
        if (!element)
            element = &workList;
        if (Random(3) == 0)
            element->RemoveAllChildren();
        else
            element->SetChildren(Answer(element->GetLevel() - 1, 1 + Random(3)));
    }

    void Show() {
        if (auto* series = RandomElement(workList.GetSeries())) {
            auto& container = containers.emplace_back(series);
            viewPort.SetDisplaySet(container.CreateDisplaySet(DMCriteriumCollection()));
            for (const auto& image : series->GetChildren())
                viewPort.GetDisplaySet()->AddImage(dynamic_cast<DMImage*>(image.get()));
            view.GetFrameList().AddFrames(viewPort.GetDisplaySet()->GetFrameList());
            view.GetFrameList().GoToIndex(static_cast<std::size_t>(Random(5)));
        }
    }

    void Select() {
        if (auto* frame = view.GetFrameList().GetCurrentFrame())
            Random(2) == 0 ? selection.ToggleFrame(*frame) : selection.ExtendSelection(*frame, view.GetFrameList());
    }

    void ExpectOnlyWhatIsThere() {
        const auto series = workList.GetSeries(), images = workList.GetImages();
        const std::set<const DMDicomTreeElement*> there(images.begin(), images.end());
        const auto expectThere = [&](const DMFrameList& frames) {
            for (const auto& frame : frames)
                ASSERT_TRUE(there.contains(frame->GetImage()));
        };
        for (const auto& container : containers) {
            ASSERT_NE(std::ranges::find(series, container.GetSeries()), series.end());
            for (const auto* displaySet : container.GetAllDisplaySets())
                expectThere(displaySet->GetFrameList());
        }
        expectThere(view.GetFrameList());
        for (const auto* image : selection.GetSelectedImages())
            ASSERT_TRUE(there.contains(image));
        const auto* current = view.GetFrameList().GetCurrentFrame();
        ASSERT_TRUE(!current || view.GetFrameList().ContainsFrame(*current));
        const auto* shown = viewPort.GetDisplaySet();
        const auto contains = [=](const auto& container) { return container.Contains(shown); };
        ASSERT_TRUE(!shown || std::ranges::any_of(containers, contains));
    }

    std::mt19937 generator{20040115};
    DMWorkList workList;
    std::vector<DMSeriesDisplaySetContainer> containers;
    DMHangingProtocolMonitorViewPort viewPort;
    DMDisplaySetPresentation view;
    DMFrameSelection selection;
};

} // namespace

TEST_F(RemovedElementsTest, NobodyPointsToThemAnyMore) {
    std::size_t shown = 0, selected = 0;
    for (int step = 0; step < 3000; ++step) {
        switch (Random(4)) {
        case 0:
            QueryAgain();
            break;
        case 1:
            Show();
            break;
        default:
            Select();
        }
        ASSERT_NO_FATAL_FAILURE(ExpectOnlyWhatIsThere()) << "step " << step;
        shown = std::max(shown, view.GetFrameList().GetFrameCount());
        selected = std::max(selected, selection.GetSelectedImages().size());
    }
    EXPECT_GT(shown, 10u);
    EXPECT_GT(selected, 3u);
}
