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

ForeignArchive::ForeignArchive(Maker maker, const Workstation& workstation, const std::filesystem::path& images)
    : folder(NewFolder()), port(FreePort()) {
    if (maker == Maker::Orthanc)
        StartOrthanc(workstation, images);
    else
        StartDcmqrscp(workstation, images);
}

void ForeignArchive::StartDcmqrscp(const Workstation& workstation, const std::filesystem::path& images) {
    if (!images.empty()) {
        std::vector<std::string> index{"dcmqridx", folder / "images"};
        for (const auto& entry : std::filesystem::recursive_directory_iterator(images))
            if (entry.is_regular_file())
                index.push_back(entry.path());
        Run(index);
    }
    std::ofstream(folder / "settings") << "NetworkTCPPort = " << port << "\nMaxPDUSize = 16384\nMaxAssociations = 16\n"
                                       << "HostTable BEGIN\nws = (" << workstation.aeTitle << ", 127.0.0.1, "
                                       << workstation.port << ")\nHostTable END\nVendorTable BEGIN\nVendorTable END\n"
                                       << "AETable BEGIN\nPEER images RW (200, 1024mb) ANY\nAETable END\n";
    Start({"dcmqrscp", "-c", "settings"});
}

void ForeignArchive::StartOrthanc(const Workstation& workstation, const std::filesystem::path& images) {
    // Each of our idle connections occupies one of its threads.
    std::ofstream(folder / "settings.json")
        << R"({ "StorageDirectory": "images", "IndexDirectory": "images", "HttpServerEnabled": false,
                "SyncStorageArea": false, "DicomThreadsCount": 32, "DicomAet": "PEER", "DicomPort": )"
        << port << R"(, "DicomModalities": { "ws": [")" << workstation.aeTitle << R"(", "127.0.0.1", )"
        << workstation.port << "] } }";
    Start({"Orthanc", "settings.json"});
    if (!images.empty())
        Run(InHaste({"storescu", "-aec", AeTitle(), "+sd", "+r", "127.0.0.1", std::to_string(port), images}));
}

void ForeignArchive::Start(std::vector<std::string> command) {
    server = std::make_unique<ServerProcess>(InHaste(std::move(command)), folder);
    server->WaitForPort(port);
}

} // namespace test
