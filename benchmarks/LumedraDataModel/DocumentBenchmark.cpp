#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Workstation.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/Desktop.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <QApplication>
#include <dcmtk/dcmdata/dctk.h>

#include <benchmark/benchmark.h>

// What the user waits for, from a click to what he sees, beside the toolkit's clients with the same archive.

namespace {

constexpr int studies = 500; // as many as a query of the work list asks for
constexpr int slices = 150;

const std::string patientId = "CT-1";

void SaveSeries(const std::filesystem::path& folder) {
    int number = 0;
    for (const auto& makeImage :
         samples::CtThorax({.patient = {.id = patientId, .name = "Zuse^Zoe"}, .images = slices}))
        samples::Save(*makeImage(), folder / ("slice" + std::to_string(++number)));
}

void SaveStudies(const std::filesystem::path& folder) {
    const auto image = samples::CtThorax({.matrix = 16, .images = 1}).back()();
    for (int number = 1; number < studies; ++number) {
        const auto text = std::to_string(number);
        image->putAndInsertString(DCM_PatientID, ("OLD-" + text).c_str());
        image->putAndInsertString(DCM_StudyInstanceUID, ("1.2.3." + text).c_str());
        image->putAndInsertString(DCM_SeriesInstanceUID, ("1.2.4." + text).c_str());
        image->putAndInsertString(DCM_SOPInstanceUID, ("1.2.5." + text).c_str());
        samples::Save(*image, folder / text);
    }
}

std::filesystem::path SaveImages() {
    const auto folder = test::SandboxFolder() / "busy-archive";
    std::filesystem::create_directory(folder);
    SaveSeries(folder);
    SaveStudies(folder);
    return folder;
}

test::PracticeArchive* archive = nullptr; // both live as long as the program
Workstation* workstation = nullptr;

void RunToolkit(benchmark::State& state, const std::vector<std::vector<std::string>>& commands) {
    for (auto _ : state)
        for (auto command : commands) {
            command.insert(command.end(), {"-aec", archive->AeTitle(), "127.0.0.1", std::to_string(archive->Port())});
            test::ServerProcess client(command);
            if (client.WaitForEnd() != 0)
                state.SkipWithError(client.Output().c_str());
        }
}

void ActivateProfile(benchmark::State& state) {
    for (auto _ : state)
        if (!workstation->QueryProfile("Local All Archive") ||
            workstation->GetDocument().GetCurrentWorkList().GetPatients().size() != studies)
            state.SkipWithError("studies are missing");
}
BENCHMARK(ActivateProfile)->UseRealTime()->Unit(benchmark::kMillisecond);

std::vector<std::string> MakeFindCommand(const std::string& queryLevel, const std::string& criterion,
                                         std::initializer_list<int> answerLevels) {
    std::vector<std::string> command{"findscu", "-q", "-S", "-k", "QueryRetrieveLevel=" + queryLevel, "-k", criterion};
    for (const int level : answerLevels)
        for (const auto tag : DMPACSMetaModel::GetInstance().GetTagsByQueryUsage(level, 0)) {
            char key[16];
            std::snprintf(key, sizeof key, "%04X,%04X", tag >> 16, tag & 0xFFFF);
            if (!criterion.starts_with(key))
                command.insert(command.end(), {"-k", key});
        }
    return command;
}

// The same questions: all studies, and then what the first patient has.
void FindStudiesByToolkit(benchmark::State& state) {
    RunToolkit(state, {
                          MakeFindCommand("STUDY", "0008,0020=18000101-21000101", {level::Patient, level::Study}),
                          MakeFindCommand("STUDY", "0010,0020=OLD-1", {level::Study}),
                          MakeFindCommand("SERIES", "0020,000D=1.2.3.1", {level::Series}),
                          MakeFindCommand("IMAGE", "0020,000E=1.2.4.1", {level::Image}),
                      });
}
BENCHMARK(FindStudiesByToolkit)->UseRealTime()->Unit(benchmark::kMillisecond);

// From "View Images" until that much can be seen; what is still missing then comes without being timed.
void ViewSeries(benchmark::State& state, const std::function<bool(const DMDisplaySetManager&)>& isEnough) {
    auto& document = workstation->GetDocument();
    const auto& displaySets = document.GetDisplaySets();
    for (auto _ : state) {
        state.PauseTiming();
        workstation->ExpandPatient(patientId); // anew, without its images
        document.GetHangingProtocolManager().SelectHangingProtocol("THORAX-MEDIASTINUM");
        state.ResumeTiming();
        workstation->StartViewing();
        if (!test::ProcessEventsUntil([&] { return isEnough(displaySets); }))
            state.SkipWithError("images are missing");
        benchmark::DoNotOptimize(workstation->DrawMonitors());
        state.PauseTiming();
        test::ProcessEventsUntil([&] { return displaySets.AreSelectedImagesLoaded(); });
        state.ResumeTiming();
    }
}

void ViewFirstSlice(benchmark::State& state) {
    ViewSeries(state, [](const auto& displaySets) {
        return !displaySets.GetDisplaySets(DMDisplaySetManager::Reports::Included).empty();
    });
}
BENCHMARK(ViewFirstSlice)->UseRealTime()->Unit(benchmark::kMillisecond);

void ViewAllSlices(benchmark::State& state) {
    ViewSeries(state, &DMDisplaySetManager::AreSelectedImagesLoaded);
}
BENCHMARK(ViewAllSlices)->UseRealTime()->Unit(benchmark::kMillisecond);

void MoveSlicesByToolkit(benchmark::State& state) {
    const auto port = std::to_string(test::FreePort());
    archive->Order("peer CLIENT 127.0.0.1:" + port);
    RunToolkit(state, {{"movescu", "-P", "-aet", "CLIENT", "-aem", "CLIENT", "--ignore", "+P", port, "-k",
                        "QueryRetrieveLevel=PATIENT", "-k", "PatientID=" + patientId}});
}
BENCHMARK(MoveSlicesByToolkit)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv) {
    test::UseTestDesktop();
    QApplication application(argc, argv);
    test::PracticeArchive practiceArchive({.objects = {SaveImages()}});
    archive = &practiceArchive;
    Workstation practiceWorkstation;
    workstation = &practiceWorkstation;
    workstation->UseArchive(
        {"Busy", "127.0.0.1", archive->AeTitle(), archive->Port(), ArchiveLocationType::Archive, "", true, 0});
    workstation->QueryProfile("Local All Archive");
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
