#include "archive/Objects/PrivateAttributes.h"
#include "archive/Orders/ControlClient.h"
#include "archive/Orders/Orders.h"
#include "archive/Server.h"
#include "archive/Transcoding/Transcoding.h"

#include <dcmtk/oflog/oflog.h>

#include <fstream>
#include <iostream>

namespace {

const char* const help = R"(practice-archive - a small DICOM archive to try and test the workstation against

  practice-archive [OPTION]... FOLDER [OBJECTS]...
  practice-archive --tell ORDER FOLDER

Keeps its objects in FOLDER. Takes copies of the DICOM files OBJECTS, or of all files in the folders OBJECTS, unless it
holds them already. Offers queries of studies and of a work list, C-MOVE, C-STORE, C-ECHO and the workstation's private
services. Writes "ready: TITLE at ADDRESS:PORT" when it listens. Ends on SIGTERM and on Ctrl+C.

Options
  --title TITLE      its AE title (ARCHIVE); it answers to no other
  --port PORT        where it listens (11112); 0: any free port
  --listen ADDRESS   on which address (127.0.0.1); 0.0.0.0: on all of them, for everybody in the network
  --worklist FOLDER  DICOM files that are the entries of the work list
  --settings FILE    orders, one a line; lines that begin with # are remarks
  --order ORDER      one more order
  --follow           writes all events
  --tell ORDER       gives the order to the archive that already runs in FOLDER and writes its reply
  --help

)";

struct Options {
    std::string title = "ARCHIVE";
    int port = 11112;
    std::string address = "127.0.0.1";
    std::filesystem::path worklist;
    std::vector<std::string> orders;
    bool follow = false;
    std::string tell;
    std::vector<std::filesystem::path> paths; // the folder, then the objects
};

void ReadSettings(const std::filesystem::path& path, std::vector<std::string>& orders) {
    std::ifstream file(path);
    if (!file)
        throw std::invalid_argument(path.string() + " cannot be read.");
    for (std::string line; std::getline(file, line);)
        if (line.find_first_not_of(" \t\r") != line.npos && line[0] != '#')
            orders.push_back(line);
}

Options ReadCommandLine(const std::vector<std::string>& words) {
    Options options;
    for (auto word = words.begin(); word != words.end(); ++word) {
        const auto value = [&] {
            if (word + 1 == words.end())
                throw std::invalid_argument(*word + " needs a value.");
            return *++word;
        };
        if (*word == "--title")
            options.title = value();
        else if (*word == "--port")
            options.port = std::stoi(value());
        else if (*word == "--listen")
            options.address = value();
        else if (*word == "--worklist")
            options.worklist = value();
        else if (*word == "--settings")
            ReadSettings(value(), options.orders);
        else if (*word == "--order")
            options.orders.push_back(value());
        else if (*word == "--follow")
            options.follow = true;
        else if (*word == "--tell")
            options.tell = value();
        else if (word->starts_with("--"))
            throw std::invalid_argument("There is no option " + *word + ".");
        else
            options.paths.emplace_back(*word);
    }
    if (options.paths.empty())
        throw std::invalid_argument("A folder is needed.");
    return options;
}

void Run(const Options& options) {
    const auto& folder = options.paths[0];
    std::filesystem::create_directories(folder);
    archive::Archive served(options.title, folder);
    served.worklist = options.worklist;
    if (options.follow)
        served.journal.Follow();
    for (std::size_t i = 1; i < options.paths.size(); ++i)
        served.objects.Import(options.paths[i]);
    for (const auto& order : options.orders)
        archive::CarryOutOrder(served, order);
    archive::Server server(served, options.address, options.port, archive::ControlPath(folder));
    std::cout << "ready: " << options.title << " at " << options.address << ':' << server.Port() << std::endl;
    server.Run();
}

} // namespace

int main(int argc, char** argv) {
    const std::vector<std::string> words(argv + 1, argv + argc);
    if (std::ranges::count(words, "--help") > 0) {
        std::cout << help << archive::ordersHelp;
        return 0;
    }
    archive::Server::HoldSignals();
    OFLog::configure(OFLogger::FATAL_LOG_LEVEL);
    archive::RegisterPrivateAttributes();
    archive::RegisterDecoders();
    int status = 0;
    try {
        const auto options = ReadCommandLine(words);
        if (options.tell.empty())
            Run(options);
        else
            std::cout << archive::GiveOrder(options.paths[0], options.tell);
    } catch (const std::exception& error) {
        std::cerr << "practice-archive: " << error.what() << '\n';
        status = 1;
    }
    archive::ReleaseDecoders();
    return status;
}
