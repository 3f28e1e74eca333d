#include "StudyDataModel/Searches/DMSelectionFilter.h"
#include "StudyDataModel/Sorting/DMSortedDicomTreeElementVector.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <benchmark/benchmark.h>

namespace {

// A number below the count, different for each index, in no visible order.
std::string Scatter(std::int64_t index, std::int64_t count) {
    return std::to_string(index * 7919 % count); // a prime
}

// With all attributes that an archive's answer brings.
DMDicomTreeElement& Add(DMDicomTreeElement& parent, std::uint32_t tag, const std::string& value) {
    auto element = std::make_unique<DMDicomTreeElement>(parent.GetLevel() - 1);
    for (const auto& definition : DMPACSMetaModel::GetTagTable(element->GetLevel()))
        if (definition.queryUsage == 0)
            element->SetAttributeValue(definition.tag, "1");
    element->SetAttributeValue(DMPACSMetaModel::GetUniqueKeyTag(element->GetLevel()), "1.2.3." + value);
    element->SetAttributeValue(tag, value);
    parent.AddChild(std::move(element));
    return *parent.GetChildren().back();
}

// As many studies as the count, each of a patient of its own.
void FillWithStudies(DMWorkList& workList, std::int64_t count) {
    for (std::int64_t i = 0; i < count; ++i) {
        auto& patient = Add(workList, tag::PatientName, "Patient " + Scatter(i, count));
        Add(patient, tag::StudyDate, "20040115");
    }
}

// One series with as many images as the count.
DMDicomTreeElement& FillWithImages(DMWorkList& workList, std::int64_t count) {
    auto& study = Add(Add(workList, tag::PatientName, "Doe^John"), tag::StudyDate, "20040115");
    auto& series = Add(study, tag::SeriesNumber, "1");
    for (std::int64_t i = 0; i < count; ++i)
        Add(series, tag::InstanceNumber, Scatter(i, count));
    return series;
}

void WorkListIsFilled(benchmark::State& state) {
    for ([[maybe_unused]] auto iteration : state) {
        DMWorkList workList;
        FillWithStudies(workList, state.range());
    }
    state.SetComplexityN(state.range());
}

void PatientsAreSorted(benchmark::State& state) {
    DMWorkList workList;
    FillWithStudies(workList, state.range());
    for ([[maybe_unused]] auto iteration : state) {
        workList.SetPatientSortKey(tag::PatientName, true); // or it would be known already
        benchmark::DoNotOptimize(workList.GetSortedPatients());
    }
    state.SetComplexityN(state.range());
}

void StudiesAreSearched(benchmark::State& state) {
    DMWorkList workList;
    FillWithStudies(workList, state.range());
    for ([[maybe_unused]] auto iteration : state)
        benchmark::DoNotOptimize(workList.FindElements(level::Study, tag::PatientName, "patient 77*", true));
    state.SetComplexityN(state.range());
}

void QueriedStudiesAreFound(benchmark::State& state) {
    DMWorkList workList;
    FillWithStudies(workList, state.range());
    for (const auto* study : workList.GetStudies())
        workList.AddQueriedStudyUid(*study->GetAttributeValue(tag::StudyInstanceUID));
    for ([[maybe_unused]] auto iteration : state)
        benchmark::DoNotOptimize(workList.GetQueriedStudies());
    state.SetComplexityN(state.range());
}

void PatientIsSelected(benchmark::State& state) {
    DMWorkList workList;
    FillWithStudies(workList, state.range());
    const DMSelectionFilter filter(SelectionType::MostRecentStudy);
    for ([[maybe_unused]] auto iteration : state)
        filter.ApplySelection(*workList.GetChildren().back(), true);
    state.SetComplexityN(state.range());
}

void ImagesAreSorted(benchmark::State& state) {
    DMWorkList workList;
    FillWithImages(workList, state.range());
    for ([[maybe_unused]] auto iteration : state)
        benchmark::DoNotOptimize(DMSortedDicomTreeElementVector::Sort(tag::InstanceNumber, workList.GetImages(), true));
    state.SetComplexityN(state.range());
}

// One after the other, as with the mouse.
void ImagesAreSelectedAndDeselected(benchmark::State& state) {
    DMWorkList workList;
    const auto& images = FillWithImages(workList, state.range()).GetChildren();
    for ([[maybe_unused]] auto iteration : state)
        for (const bool select : {true, false})
            for (const auto& image : images)
                image->SetSelected(select, true, false);
    state.SetComplexityN(state.range());
}

void SetSizes(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(1'000)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond)->Complexity(benchmark::oNLogN);
}

BENCHMARK(WorkListIsFilled)->Apply(SetSizes);
BENCHMARK(PatientsAreSorted)->Apply(SetSizes);
BENCHMARK(StudiesAreSearched)->Apply(SetSizes);
BENCHMARK(QueriedStudiesAreFound)->Apply(SetSizes);
BENCHMARK(PatientIsSelected)->Apply(SetSizes);
BENCHMARK(ImagesAreSorted)->Apply(SetSizes);
BENCHMARK(ImagesAreSelectedAndDeselected)->Apply(SetSizes);

} // namespace
