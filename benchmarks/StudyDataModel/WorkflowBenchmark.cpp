#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"
#include "Support/PracticeArchive.h"
#include "samples/SampleStudies.h"

#include <QCoreApplication>
#include <dcmtk/dcmdata/dctk.h>

#include <benchmark/benchmark.h>

// What the user waits for, from the order to the finished tree, beside the toolkit's clients with the same archive.

namespace {

constexpr int studies = 1000, slices = 150;
constexpr int mostStudies = 500; // that a query of the work list asks for

const std::string busyPatient = "BUSY", study = "1.2.3", series = "1.2.3.4";

// Copies of an image that differ in what the function changes.
std::filesystem::path WriteCopies(const std::string& name, int count, int matrix,
                                  const std::function<void(DcmDataset&, int number)>& change) {
    const auto folder = test::SandboxFolder() / name;
    std::filesystem::create_directories(folder);
    const auto image = samples::CtThorax({.matrix = matrix, .images = 1}).back()();
    for (int number = 1; number <= count; ++number) {
        image->putAndInsertString(DCM_SOPInstanceUID, (series + "." + std::to_string(number)).c_str());
        change(*image, number);
        samples::Save(*image, folder / std::to_string(number), samples::Encoding::ImplicitLittleEndian);
    }
    return folder;
}

// Studies of as many patients, and then as many of one.
test::PracticeArchive& GetArchiveOfStudies() {
    static test::PracticeArchive archive({{WriteCopies("studies", 2 * studies, 16, [](DcmDataset& image, int number) {
        const auto text = std::to_string(number);
        image.putAndInsertString(DCM_PatientID, number <= studies ? text.c_str() : busyPatient.c_str());
        image.putAndInsertString(DCM_StudyInstanceUID, ("1.2.5." + text).c_str());
        image.putAndInsertString(DCM_SeriesInstanceUID, ("1.2.6." + text).c_str());
        image.putAndInsertString(DCM_StudyDate, std::to_string(20000000 + number).c_str());
    })}});
    return archive;
}

test::PracticeArchive& GetArchiveOfSlices() {
    static test::PracticeArchive archive({{WriteCopies("slices", slices, 512, [](DcmDataset& image, int number) {
        image.putAndInsertString(DCM_StudyInstanceUID, study.c_str());
        image.putAndInsertString(DCM_SeriesInstanceUID, series.c_str());
        image.putAndInsertString(DCM_InstanceNumber, std::to_string(number).c_str());
    })}});
    return archive;
}

class Observer : public DMDicomObserver {
public:
    void OnResult(DMDicomTreeElement*) override { ++results; }
    void OnError(const DMException&, DMDicomTreeElement*) override { ++errors; }
    void ProgressStart() override {}
    void ProgressStep() override {}
    void ProgressEnd() override {}

    int results = 0, errors = 0;
};

class Network {
public:
    Network() {
        static int argumentCount = 0;
        static QCoreApplication application(argumentCount, nullptr);
        InitDicomNetwork(0, "WS");
    }
    ~Network() { DMDicomTasking::DestroyInstance(); }
};

DMQueryProfile MakeProfile(const test::PracticeArchive& archive) {
    const DMArchiveLocation location("", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive,
                                     "", false, 0);
    return {&location, nullptr, DMSelectionFilter(SelectionType::MostRecentStudy)};
}

void Query(benchmark::State& state, DMDicomTreeElement& element, std::size_t expectedStudies) {
    const Network network;
    const test::PracticeArchive& archive = GetArchiveOfStudies();
    for (auto _ : state) {
        const auto observer = std::make_shared<Observer>();
        observer->SetRunning();
        DMPACSWorkflowProxy::Query(element, observer, MakeProfile(archive));
        platform::WaitUntil([&] { return !observer->IsRunning(); });
        if (element.GetDescendants(level::Study).size() != expectedStudies ||
            element.GetDescendants(level::Image).empty())
            state.SkipWithError("studies or images are missing");
    }
}

// The same question, without a tree to build and images to find.
void QueryByToolkit(benchmark::State& state, std::initializer_list<int> levels, const std::string& criterion) {
    test::PracticeArchive& archive = GetArchiveOfStudies();
    std::vector<std::string> command{
        "findscu", "-q", "-S", "-aec", archive.AeTitle(), "-k", "QueryRetrieveLevel=STUDY"};
    for (const int level : levels)
        for (const auto tag : DMPACSMetaModel::GetInstance().GetTagsByQueryUsage(level, 0)) {
            char key[16];
            std::snprintf(key, sizeof key, "%04X,%04X", tag >> 16, tag & 0xFFFF);
            command.insert(command.end(), {"-k", key});
        }
    command.insert(command.end(), {"-k", criterion});
    command.insert(command.end(), {"127.0.0.1", std::to_string(archive.Port())});
    for (auto _ : state) {
        test::ServerProcess client(command);
        if (client.WaitForEnd() != 0)
            state.SkipWithError(client.Output().c_str());
    }
    state.counters["studies"] = std::stoi(archive.Seen("answer").back()["count"]) - 1;
}

void QueryWorkList(benchmark::State& state) {
    DMWorkList workList;
    Query(state, workList, mostStudies);
}
BENCHMARK(QueryWorkList)->UseRealTime()->Unit(benchmark::kMillisecond);

void QueryWorkListByToolkit(benchmark::State& state) {
    QueryByToolkit(state, {level::Patient, level::Study},
                   "StudyDate=20000001-" + std::to_string(20000000 + mostStudies));
}
BENCHMARK(QueryWorkListByToolkit)->UseRealTime()->Unit(benchmark::kMillisecond);

void QueryPatient(benchmark::State& state) {
    DMDicomTreeElement patient(level::Patient);
    patient.SetAttributeValue(tag::PatientID, busyPatient);
    Query(state, patient, studies);
}
BENCHMARK(QueryPatient)->UseRealTime()->Unit(benchmark::kMillisecond);

void QueryPatientByToolkit(benchmark::State& state) {
    QueryByToolkit(state, {level::Study}, "PatientID=" + busyPatient);
}
BENCHMARK(QueryPatientByToolkit)->UseRealTime()->Unit(benchmark::kMillisecond);

void LoadSlices(benchmark::State& state) {
    const Network network;
    test::PracticeArchive& archive = GetArchiveOfSlices();
    archive.Order("peer WS 127.0.0.1:" + std::to_string(GetListenPort()));
    for (auto _ : state) {
        DMDicomTreeElement parent(level::Series);
        parent.SetAttributeValue(tag::SeriesInstanceUID, series);
        parent.SetAttributeValue(tag::StudyInstanceUID, study);
        const auto observer = std::make_shared<Observer>();
        for (int number = 1; number <= slices; ++number) {
            auto image = std::make_unique<DMImage>();
            image->SetAttributeValue(tag::SOPClassUID, UID_CTImageStorage);
            image->SetAttributeValue(tag::SOPInstanceUID, series + "." + std::to_string(number));
            parent.AddChild(std::move(image));
            DMPACSWorkflowProxy::Query(*parent.GetChildren().back(), observer, MakeProfile(archive));
        }
        platform::WaitUntil([&] { return observer->results + observer->errors == slices; });
        if (observer->errors > 0)
            state.SkipWithError("images are missing");
    }
    state.SetItemsProcessed(state.iterations() * slices);
}
BENCHMARK(LoadSlices)->UseRealTime()->Unit(benchmark::kMillisecond);

// From an archive without the private service.
void LoadSlicesByMove(benchmark::State& state) {
    test::PracticeArchive& archive = GetArchiveOfSlices();
    archive.Order("fault image refuse");
    LoadSlices(state);
    archive.Order("clear");
}
BENCHMARK(LoadSlicesByMove)->UseRealTime()->Unit(benchmark::kMillisecond);

void LoadSlicesByToolkit(benchmark::State& state) {
    test::PracticeArchive& archive = GetArchiveOfSlices();
    const auto port = std::to_string(test::FreePort());
    archive.Order("peer CLIENT 127.0.0.1:" + port);
    const std::vector<std::string> command{"movescu",
                                           "-S",
                                           "-aet",
                                           "CLIENT",
                                           "-aec",
                                           archive.AeTitle(),
                                           "-aem",
                                           "CLIENT",
                                           "--ignore",
                                           "+P",
                                           port,
                                           "-k",
                                           "QueryRetrieveLevel=STUDY",
                                           "-k",
                                           "StudyInstanceUID=" + study,
                                           "127.0.0.1",
                                           std::to_string(archive.Port())};
    for (auto _ : state) {
        test::ServerProcess client(command);
        if (client.WaitForEnd() != 0)
            state.SkipWithError(client.Output().c_str());
    }
    state.SetItemsProcessed(state.iterations() * slices);
}
BENCHMARK(LoadSlicesByToolkit)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
