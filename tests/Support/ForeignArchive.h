#pragma once

#include "Support/ServerProcess.h"

#include <filesystem>
#include <memory>
#include <string>

namespace test {

// An archive of another maker as Debian has it, with a folder of its own. It calls itself PEER.
class ForeignArchive {
public:
    enum class Maker {
        Dcmqrscp,
        Orthanc,
        OrthancForAnyClass, // set up to keep objects of any maker: it accepts whatever is proposed
    };

    struct Workstation {
        std::string aeTitle;
        int port;
    };
    using Workstations = std::vector<Workstation>;
    static constexpr int usualAssociations = 16; // that dcmqrscp serves at once

    // It sends images to these workstations. It begins with all images that lie anywhere in the folder, if one is
    // given. End connections to it first: it may wait for that.
    ForeignArchive(Maker maker, const Workstations& workstations, const std::filesystem::path& images = {},
                   int maximalAssociations = usualAssociations);

    int Port() const { return port; }
    static std::string AeTitle() { return "PEER"; }

private:
    void StartDcmqrscp(const Workstations& workstations, const std::filesystem::path& images, int maximalAssociations);
    void StartOrthanc(const Workstations& workstations, const std::filesystem::path& images, bool forAnyClass);
    void Start(std::vector<std::string> command);

    const std::filesystem::path folder;
    const int port;
    std::unique_ptr<ServerProcess> server;
};

// Another workstation, which loads the newest study of the archive. It ends with 0 when all images have come.
std::unique_ptr<ServerProcess> StartPracticeWorkstation(const ForeignArchive::Workstation& workstation,
                                                        const ForeignArchive& archive);

} // namespace test
