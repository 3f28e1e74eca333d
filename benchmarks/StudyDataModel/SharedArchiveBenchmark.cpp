#include "Support/ForeignArchive.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <benchmark/benchmark.h>
#include <filesystem>

// Two workstations load the same series of an archive at the same time. All images have to come, each time.

namespace {

constexpr int slices = 500, rounds = 10;

const std::filesystem::path& GetSeries() {
    static const std::filesystem::path folder = [] {
        const auto made = test::SandboxFolder() / "series";
        std::filesystem::create_directory(made);
        const auto image = samples::CtThorax({.matrix = 512, .images = 1}).back()();
        for (int number = 1; number <= slices; ++number) {
            image->putAndInsertString(DCM_SOPInstanceUID, ("1.2.3." + std::to_string(number)).c_str());
            image->putAndInsertString(DCM_InstanceNumber, std::to_string(number).c_str());
            samples::Save(*image, made / std::to_string(number));
        }
        return made;
    }();
    return folder;
}

void LoadBesideAnotherWorkstation(benchmark::State& state, test::ForeignArchive::Maker maker, int maximalAssociations) {
    const test::ForeignArchive::Workstations workstations{{"WS1", test::FreePort()}, {"WS2", test::FreePort()}};
    const test::ForeignArchive archive(maker, workstations, GetSeries(), maximalAssociations);
    for (auto _ : state) {
        std::vector<std::unique_ptr<test::ServerProcess>> running;
        for (const auto& workstation : workstations)
            running.push_back(test::StartPracticeWorkstation(workstation, archive));
        for (const auto& workstation : running)
            if (workstation->WaitForEnd(std::chrono::minutes(10)) != 0)
                state.SkipWithError(workstation->Output().c_str());
    }
    state.SetItemsProcessed(state.iterations() * slices * static_cast<int>(workstations.size()));
}

void LoadFromDcmqrscp(benchmark::State& state) {
    LoadBesideAnotherWorkstation(state, test::ForeignArchive::Maker::Dcmqrscp, test::ForeignArchive::usualAssociations);
}
BENCHMARK(LoadFromDcmqrscp)->Iterations(rounds)->UseRealTime()->Unit(benchmark::kMillisecond);

void LoadFromBusyDcmqrscp(benchmark::State& state) {
    LoadBesideAnotherWorkstation(state, test::ForeignArchive::Maker::Dcmqrscp, 3);
}
BENCHMARK(LoadFromBusyDcmqrscp)->Iterations(rounds)->UseRealTime()->Unit(benchmark::kMillisecond);

void LoadFromOrthanc(benchmark::State& state) {
    LoadBesideAnotherWorkstation(state, test::ForeignArchive::Maker::Orthanc, test::ForeignArchive::usualAssociations);
}
BENCHMARK(LoadFromOrthanc)->Iterations(rounds)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
