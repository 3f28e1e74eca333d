#include "Support/ForeignArchive.h"

#include <atomic>
#include <fstream>
#include <stdexcept>

namespace test {

namespace {

std::filesystem::path NewFolder() {
    static std::atomic<int> count = 0;
    const auto folder = SandboxFolder() / ("foreign-archive-" + std::to_string(++count));
    std::filesystem::create_directories(folder / "images");
    return folder;
}

// Without this the toolkit's programs wait for every small message to be acknowledged.
std::vector<std::string> InHaste(std::vector<std::string> command) {
    command.insert(command.begin(), {"env", "TCP_NODELAY=1"});
    return command;
}

void Run(const std::vector<std::string>& command) {
    ServerProcess program(command);
    if (program.WaitForEnd() != 0)
        throw std::runtime_error(program.Output());
}

} // namespace

ForeignArchive::ForeignArchive(Maker maker, const Workstations& workstations, const std::filesystem::path& images,
                               int maximalAssociations)
    : folder(NewFolder()), port(FreePort()) {
    if (maker == Maker::Dcmqrscp)
        StartDcmqrscp(workstations, images, maximalAssociations);
    else
        StartOrthanc(workstations, images, maker == Maker::OrthancForAnyClass);
}

void ForeignArchive::StartDcmqrscp(const Workstations& workstations, const std::filesystem::path& images,
                                   int maximalAssociations) {
    if (!images.empty()) {
        std::vector<std::string> index{"dcmqridx", folder / "images"};
        for (const auto& entry : std::filesystem::recursive_directory_iterator(images))
            if (entry.is_regular_file())
                index.push_back(entry.path());
        Run(index);
    }
    std::ofstream settings(folder / "settings");
    settings << "NetworkTCPPort = " << port << "\nMaxPDUSize = 16384\nMaxAssociations = " << maximalAssociations
             << "\nHostTable BEGIN\n";
    for (const auto& [aeTitle, workstationPort] : workstations)
        settings << "host" << workstationPort << " = (" << aeTitle << ", 127.0.0.1, " << workstationPort << ")\n";
    settings << "HostTable END\nVendorTable BEGIN\nVendorTable END\n"
             << "AETable BEGIN\nPEER images RW (200, 1024mb) ANY\nAETable END\n";
    settings.close();
    Start({"dcmqrscp", "-c", "settings"});
}

void ForeignArchive::StartOrthanc(const Workstations& workstations, const std::filesystem::path& images,
                                  bool forAnyClass) {
    std::ofstream settings(folder / "settings.json");
    settings << R"({ "StorageDirectory": "images", "IndexDirectory": "images", "HttpServerEnabled": false,
                     "SyncStorageArea": false, "DicomAet": "PEER", "DicomPort": )"
             << port << R"(, "UnknownSopClassAccepted": )" << std::boolalpha << forAnyClass
             << R"(, "DicomModalities": { )";
    for (std::string separator; const auto& [aeTitle, workstationPort] : workstations) {
        settings << separator << '"' << aeTitle << R"(": [")" << aeTitle << R"(", "127.0.0.1", )" << workstationPort
                 << ']';
        separator = ", ";
    }
    settings << " } }";
    settings.close();
    Start({"Orthanc", "settings.json"});
    if (!images.empty())
        Run(InHaste({"storescu", "-aec", AeTitle(), "+sd", "+r", "127.0.0.1", std::to_string(port), images}));
}

void ForeignArchive::Start(std::vector<std::string> command) {
    server = std::make_unique<ServerProcess>(std::move(command), folder);
    server->WaitForPort(port);
}

std::unique_ptr<ServerProcess> StartPracticeWorkstation(const ForeignArchive::Workstation& workstation,
                                                        const ForeignArchive& archive) {
    return std::make_unique<ServerProcess>(
        std::vector<std::string>{BuiltProgram("practice-workstation"), workstation.aeTitle,
                                 std::to_string(workstation.port), archive.AeTitle(), std::to_string(archive.Port())});
}

} // namespace test
