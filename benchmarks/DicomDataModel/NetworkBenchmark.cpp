#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Requests/DMDicomCommandFacade.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "Support/PracticeArchive.h"

#include <dcmtk/dcmdata/dctk.h>

#include <benchmark/benchmark.h>
#include <fstream>
#include <future>

// Queries and images from an archive as it comes with the toolkit, beside the toolkit's own clients; and images by the
// private service, which only the practice archive offers.

namespace {

const std::string patient = "BENCHMARK", study = "1.2.3", series = "1.2.3.4";

std::string InstanceUid(int image) {
    return series + "." + std::to_string(image);
}

std::filesystem::path WriteSlice(const std::filesystem::path& folder, int image) {
    constexpr Uint16 size = 512;
    static const std::vector<Uint16> pixels(size * size, 1024);
    DcmFileFormat file;
    DcmDataset& slice = *file.getDataset();
    for (const auto& [tag, value] :
         std::initializer_list<std::pair<DcmTagKey, std::string>>{{DCM_SOPClassUID, UID_CTImageStorage},
                                                                  {DCM_SOPInstanceUID, InstanceUid(image)},
                                                                  {DCM_StudyDate, "20240311"},
                                                                  {DCM_Modality, "CT"},
                                                                  {DCM_PatientName, "Benchmark"},
                                                                  {DCM_PatientID, patient},
                                                                  {DCM_StudyInstanceUID, study},
                                                                  {DCM_SeriesInstanceUID, series},
                                                                  {DCM_StudyID, "1"},
                                                                  {DCM_InstanceNumber, std::to_string(image)},
                                                                  {DCM_PhotometricInterpretation, "MONOCHROME2"}})
        slice.putAndInsertString(tag, value.c_str());
    slice.putAndInsertUint16(DCM_SamplesPerPixel, 1);
    slice.putAndInsertUint16(DCM_Rows, size);
    slice.putAndInsertUint16(DCM_Columns, size);
    slice.putAndInsertUint16(DCM_BitsAllocated, 16);
    slice.putAndInsertUint16(DCM_BitsStored, 16);
    slice.putAndInsertUint16(DCM_HighBit, 15);
    slice.putAndInsertUint16(DCM_PixelRepresentation, 0);
    slice.putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size());
    const auto path = folder / (std::to_string(image) + ".dcm");
    file.saveFile(path.c_str(), EXS_LittleEndianImplicit);
    return path;
}

std::vector<std::filesystem::path> WriteSlices(const std::filesystem::path& folder, int count) {
    std::filesystem::create_directories(folder);
    std::vector<std::filesystem::path> files;
    for (int image = 0; image < count; ++image)
        files.push_back(WriteSlice(folder, image));
    return files;
}

// An unmodified dcmqrscp with one series, which knows the workstation as WS and the toolkit's client as CLIENT.
class ForeignArchive {
public:
    static constexpr int images = 500;

    static ForeignArchive& Instance() {
        static ForeignArchive archive;
        return archive;
    }

    std::string Address() const { return "127.0.0.1:" + std::to_string(port); }
    const std::filesystem::path folder = test::SandboxFolder() / "foreign";
    const int port = test::FreePort();
    const int clientPort = test::FreePort();

private:
    ForeignArchive() {
        std::vector<std::string> index{"dcmqridx", folder / "db"};
        for (const auto& file : WriteSlices(folder / "db", images))
            index.push_back(file);
        test::ServerProcess(index).WaitForEnd();

        InitDicomNetwork(0, "WS");
        DMDicomTasking::Instance();
        std::ofstream(folder / "archive.cfg")
            << "NetworkTCPPort = " << port << "\nMaxPDUSize = 131072\nMaxAssociations = 16\n"
            << "HostTable BEGIN\nws = (WS, 127.0.0.1, " << GetListenPort() << ")\n"
            << "client = (CLIENT, 127.0.0.1, " << clientPort << ")\nHostTable END\n"
            << "VendorTable BEGIN\nVendorTable END\n"
            << "AETable BEGIN\nQR db RW (10, 2048mb) ANY\nAETable END\n";
        server =
            std::make_unique<test::ServerProcess>(std::vector<std::string>{"dcmqrscp", "-c", "archive.cfg"}, folder);
        server->WaitForPort(port);
    }

    std::unique_ptr<test::ServerProcess> server;
};

// Takes any number of images and counts them.
class CountingObserver : public DMDicomObserver {
public:
    bool Finish(std::unique_ptr<DMDataset>) override {
        ++count;
        return true;
    }
    void OnResult(DMDicomTreeElement*) override {}
    void OnError(const DMException&, DMDicomTreeElement*) override {}
    void ProgressStart() override {}
    void ProgressStep() override {}
    void ProgressEnd() override {}

    std::atomic<int> count = 0;
};

void MoveSeries(benchmark::State& state) {
    ForeignArchive& archive = ForeignArchive::Instance();
    for (auto _ : state) {
        CountingObserver observer;
        std::vector<std::unique_ptr<DMDicomTasking::ExpectedImage>> expected;
        for (int image = 0; image < ForeignArchive::images; ++image)
            expected.emplace_back(new DMDicomTasking::ExpectedImage(
                DMDicomTasking::Instance().ExpectImage(InstanceUid(image), observer)));
        DMDataset identifiers;
        identifiers.SetValue(tag::QueryRetrieveLevel, "SERIES");
        identifiers.SetValue(tag::PatientID, patient);
        identifiers.SetValue(tag::StudyInstanceUID, study);
        identifiers.SetValue(tag::SeriesInstanceUID, series);
        DMDicomCommandFacade facade;
        facade.Connect(archive.Address(), DicomConnectionType::Archive, DicomCommandKind::Move, "QR", 0);
        facade.CMove(identifiers, "WS");
        if (observer.count != ForeignArchive::images)
            state.SkipWithError("images are missing");
    }
    state.SetItemsProcessed(state.iterations() * ForeignArchive::images);
}
BENCHMARK(MoveSeries)->UseRealTime()->Unit(benchmark::kMillisecond);

void MoveSeriesByToolkit(benchmark::State& state) {
    ForeignArchive& archive = ForeignArchive::Instance();
    for (auto _ : state) {
        test::ServerProcess client({"movescu",
                                    "-P",
                                    "-aet",
                                    "CLIENT",
                                    "-aec",
                                    "QR",
                                    "-aem",
                                    "CLIENT",
                                    "--ignore",
                                    "+P",
                                    std::to_string(archive.clientPort),
                                    "-k",
                                    "QueryRetrieveLevel=SERIES",
                                    "-k",
                                    "PatientID=" + patient,
                                    "-k",
                                    "StudyInstanceUID=" + study,
                                    "-k",
                                    "SeriesInstanceUID=" + series,
                                    "127.0.0.1",
                                    std::to_string(archive.port)});
        if (client.WaitForEnd() != 0)
            state.SkipWithError(client.Output().c_str());
    }
    state.SetItemsProcessed(state.iterations() * ForeignArchive::images);
}
BENCHMARK(MoveSeriesByToolkit)->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(1);

void FindStudy(benchmark::State& state) {
    ForeignArchive& archive = ForeignArchive::Instance();
    DMDicomCommandFacade facade;
    facade.Connect(archive.Address(), DicomConnectionType::Archive, DicomCommandKind::Query, "QR", 0);
    for (auto _ : state) {
        DMDataset request;
        request.SetValue(tag::QueryRetrieveLevel, "STUDY");
        request.SetValue(tag::PatientID, patient);
        request.SetValue(tag::StudyInstanceUID, "");
        if (facade.Query(request).size() != 1)
            state.SkipWithError("the study was not found");
    }
}
BENCHMARK(FindStudy)->UseRealTime()->Unit(benchmark::kMillisecond);

void FindStudyByToolkit(benchmark::State& state) {
    constexpr int queries = 20;
    ForeignArchive& archive = ForeignArchive::Instance();
    for (auto _ : state) {
        test::ServerProcess client({"findscu", "-S", "-aec", "QR", "--repeat", std::to_string(queries), "-k",
                                    "QueryRetrieveLevel=STUDY", "-k", "PatientID=" + patient, "-k", "StudyInstanceUID",
                                    "127.0.0.1", std::to_string(archive.port)});
        if (client.WaitForEnd() != 0)
            state.SkipWithError(client.Output().c_str());
    }
    state.SetItemsProcessed(state.iterations() * queries);
}
BENCHMARK(FindStudyByToolkit)->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(1);

void GetImages(benchmark::State& state) {
    constexpr int images = 1000, associations = 5;
    static test::PracticeArchive archive({WriteSlices(test::SandboxFolder() / "slices", images)});
    const auto get = [](int first) {
        DMDicomCommandFacade facade;
        facade.Connect(archive.Address(), DicomConnectionType::Archive, DicomCommandKind::GetImage, archive.AeTitle(),
                       0, UID_CTImageStorage);
        for (int image = first; image < images; image += associations)
            if (facade.NAction(InstanceUid(image)) == nullptr)
                return false;
        return true;
    };
    for (auto _ : state) {
        std::vector<std::future<bool>> workers;
        for (int first = 0; first < associations; ++first)
            workers.push_back(std::async(std::launch::async, get, first));
        for (auto& worker : workers)
            if (!worker.get())
                state.SkipWithError("an image is missing");
    }
    state.SetItemsProcessed(state.iterations() * images);
}
BENCHMARK(GetImages)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
