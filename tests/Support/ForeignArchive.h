#pragma once

#include "Support/ServerProcess.h"

#include <filesystem>
#include <memory>
#include <string>

namespace test {

// An archive of another maker, with a folder of its own. It calls itself PEER and sends images to one workstation.
class ForeignArchive {
public:
    enum class Maker { Dcmqrscp, Orthanc };

    struct Workstation {
        std::string aeTitle;
        int port;
    };

    // It begins with all images that lie anywhere in the folder, if one is given. End connections to it first: it may
    // wait for that.
    ForeignArchive(Maker maker, const Workstation& workstation, const std::filesystem::path& images = {});

    int Port() const { return port; }
    static std::string AeTitle() { return "PEER"; }

private:
    void StartDcmqrscp(const Workstation& workstation, const std::filesystem::path& images);
    void StartOrthanc(const Workstation& workstation, const std::filesystem::path& images);
    void Start(std::vector<std::string> command);

    const std::filesystem::path folder;
    const int port;
    std::unique_ptr<ServerProcess> server;
};

} // namespace test
