#pragma once

#include "Support/ServerProcess.h"

#include <map>
#include <memory>

namespace test {

// The practice archive as a peer of the tests, with a folder of its own. `practice-archive --help` lists its orders.
class PracticeArchive {
public:
    struct Settings {
        std::vector<std::filesystem::path> objects; // DICOM files, or folders of them, that it holds from the start
        std::filesystem::path worklist;             // folder of work-list entries
        std::vector<std::string> orders;            // "peer WS 127.0.0.1:3000", "fault find status 0xA700 times 1"
        std::string aeTitle = "ARCHIVE";
    };

    // Something that the archive saw. Fields are named as `practice-archive --help` says; the attributes of a request's
    // data set by their tags, such as "00080052", those in sequences with a path, such as "00400100.0.00080060".
    struct Event {
        std::string kind;
        std::map<std::string, std::string> fields;

        std::string operator[](const std::string& name) const; // empty when there is no such field
        bool Has(const std::string& name) const { return fields.contains(name); }
    };

    PracticeArchive();
    explicit PracticeArchive(Settings settings);
    ~PracticeArchive();

    int Port() const { return port; }
    std::string Address() const { return "127.0.0.1:" + std::to_string(port); }
    const std::string& AeTitle() const { return settings.aeTitle; }
    std::filesystem::path ObjectFolder() const { return folder / "objects"; } // a DICOM file for each

    // Gives an order and answers the archive's reply; the order is in force when this returns. A refused one throws.
    std::string Order(const std::string& order);

    // All events so far, or those of one kind: "association", "context", "request", "response", "end", "store".
    std::vector<Event> Seen(const std::string& kind = {});
    // Waits until that many events of a kind were seen since the start or the last Order("forget"), and answers them.
    std::vector<Event> WaitForSeen(const std::string& kind, std::size_t count = 1);

    void Stop();    // the test fails when the archive does not end well, as when a sanitizer has found something in it
    void Restart(); // with the same folder and port
    // In between it answers nobody, and takes no orders.
    void Suspend() const { process->Suspend(); }
    void Resume() const { process->Resume(); }

private:
    void Start(const std::vector<std::filesystem::path>& objects);

    Settings settings;
    std::filesystem::path folder;
    std::unique_ptr<ServerProcess> process;
    int port = 0; // any free one
};

} // namespace test
