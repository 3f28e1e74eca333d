#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Hanging/DMSeriesDisplaySetContainer.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/Images/DMNavigatableFrameList.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/Sorting/DMImageSortingData.h"

#include <benchmark/benchmark.h>

namespace {

// Images in no visible order, as they come from an archive.
std::vector<std::unique_ptr<DMImage>> Images(std::int64_t count) {
    std::vector<std::unique_ptr<DMImage>> images;
    for (std::int64_t i = 0; i < count; ++i)
        images.push_back(LoadedImage({{tag::SliceLocation, std::to_string(i * 7919 % count) + ".5"}, // a prime
                                      {tag::ProtocolName, "T" + std::to_string(i % 16) + " SE AXIAL"}}));
    return images;
}

DMNavigatableFrameList SortedList() {
    DMNavigatableFrameList frames;
    frames.SetSortMethod(DMImageSortingData(1, tag::SliceLocation).CreateSortMethod());
    return frames;
}

void FramesAreSortedAsTheyCome(benchmark::State& state) {
    const auto images = Images(state.range());
    for ([[maybe_unused]] auto iteration : state) {
        auto frames = SortedList();
        for (const auto& image : images)
            frames.AddFrame(std::make_unique<DMFrame>(image.get(), 1));
    }
    state.SetComplexityN(state.range());
}

void ImagesAreSplitIntoDisplaySets(benchmark::State& state) {
    const auto images = Images(state.range());
    DMDicomTreeElement series(level::Series);
    for ([[maybe_unused]] auto iteration : state) {
        DMSeriesDisplaySetContainer container(&series);
        for (int i = 0; i < 16; ++i) {
            const DMCriteriumCollection criteria(
                "", {DMCriterium(tag::ProtocolName, CriteriumOperator::Contains, {"t" + std::to_string(i) + " "})});
            container.CreateDisplaySet(criteria);
        }
        for (const auto& image : images) {
            const DMDicomAttribute name(tag::ProtocolName, *image->GetAttributeValue(tag::ProtocolName));
            for (auto* displaySet : container.GetAllDisplaySets())
                if (!displaySet->IsLeftOver() && displaySet->GetCriteria().GetCriteriumAt(0).Matches(name, false))
                    displaySet->AddImage(image.get());
        }
        benchmark::DoNotOptimize(container.MergeDisplaySets());
    }
    state.SetComplexityN(state.range());
}

void EqualDisplaySetsAreMerged(benchmark::State& state) {
    const auto images = Images(state.range());
    DMDicomTreeElement series(level::Series);
    DMSeriesDisplaySetContainer equalSets(&series);
    for (int i = 0; i < 16; ++i) {
        auto* displaySet = equalSets.CreateDisplaySet(DMCriteriumCollection());
        for (const auto& image : images)
            displaySet->AddImage(image.get());
    }
    for ([[maybe_unused]] auto iteration : state) {
        state.PauseTiming();
        auto container = std::make_unique<DMSeriesDisplaySetContainer>(equalSets);
        state.ResumeTiming();
        benchmark::DoNotOptimize(container->MergeDisplaySets());
        state.PauseTiming();
        container.reset();
        state.ResumeTiming();
    }
    state.SetComplexityN(state.range());
}

void AllFramesAreSelected(benchmark::State& state) {
    const auto images = Images(state.range());
    DMFrameList frames;
    for (const auto& image : images)
        frames.AddFrame(std::make_unique<DMFrame>(image.get(), 1));
    for ([[maybe_unused]] auto iteration : state) {
        DMFrameSelection selection;
        selection.SelectFrames(SelectAction::Select, frames);
        selection.ExtendSelection(*frames.GetFirstFrame(), frames);
        benchmark::DoNotOptimize(selection.AreAllSelected(frames));
    }
    state.SetComplexityN(state.range());
}

// Each protocol wants one modality, which none of the studies has.
void StudiesAreMatchedAgainstProtocols(benchmark::State& state) {
    std::vector<DMDicomAttribute> modalities;
    for (std::int64_t i = 0; i < state.range(); ++i)
        modalities.emplace_back(tag::Modality, "CT");
    DMHangingProtocolManager manager;
    for (int i = 0; i < 66; ++i) {
        DMHangingProtocol protocol({DMHangingProtocolMonitor(true, 2, 2, true)}, std::to_string(i));
        protocol.mMatchingCriteria.AddCriterium(DMCriterium(tag::Modality, CriteriumOperator::Contains, {"MG", "MR"}));
        manager.AddHangingProtocol(protocol);
    }
    for ([[maybe_unused]] auto iteration : state)
        for (const auto& protocol : manager.GetHangingProtocols()) {
            const auto& criterium = protocol->mMatchingCriteria.GetCriteriumAt(0);
            benchmark::DoNotOptimize(std::ranges::any_of(
                modalities, [&](const auto& modality) { return criterium.Matches(modality, false); }));
        }
    state.SetComplexityN(state.range());
}

void SetSizes(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(500)->Arg(5'000)->Arg(50'000)->Unit(benchmark::kMillisecond)->Complexity(benchmark::oNLogN);
}

BENCHMARK(FramesAreSortedAsTheyCome)->Apply(SetSizes);
BENCHMARK(ImagesAreSplitIntoDisplaySets)->Apply(SetSizes);
BENCHMARK(EqualDisplaySetsAreMerged)->Apply(SetSizes);
BENCHMARK(AllFramesAreSelected)->Apply(SetSizes);
BENCHMARK(StudiesAreMatchedAgainstProtocols)->Apply(SetSizes);

} // namespace
