#include "Support/PracticeArchive.h"

#include "Support/Waiting.h"
#include "archive/Orders/ControlClient.h"

#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <sstream>
#include <stdexcept>

namespace test {

namespace {

std::filesystem::path NewFolder() {
    static std::atomic<int> count = 0;
    const auto folder = SandboxFolder() / ("archive-" + std::to_string(++count));
    std::filesystem::create_directory(folder);
    return folder;
}

std::string Unescape(const std::string& text) {
    std::string plain;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\') {
            plain += text[i];
            continue;
        }
        const char code = text[++i];
        plain += code == 't' ? '\t' : code == 'n' ? '\n' : code == 'r' ? '\r' : code;
    }
    return plain;
}

PracticeArchive::Event ParseEvent(const std::string& line) {
    PracticeArchive::Event event;
    std::istringstream fields(line);
    std::getline(fields, event.kind, '\t');
    for (std::string field; std::getline(fields, field, '\t');) {
        const auto equals = field.find('=');
        event.fields[field.substr(0, equals)] = Unescape(field.substr(equals + 1));
    }
    return event;
}

} // namespace

std::string PracticeArchive::Event::operator[](const std::string& name) const {
    const auto field = fields.find(name);
    return field == fields.end() ? std::string() : field->second;
}

PracticeArchive::PracticeArchive() : PracticeArchive(Settings()) {}

PracticeArchive::PracticeArchive(Settings given) : settings(std::move(given)), folder(NewFolder()) {
    Start(settings.objects);
}

void PracticeArchive::Start(const std::vector<std::filesystem::path>& objects) {
    std::vector<std::string> command{BuiltProgram("practice-archive"), "--title", settings.aeTitle, "--port",
                                     std::to_string(port)};
    if (!settings.worklist.empty())
        command.insert(command.end(), {"--worklist", settings.worklist});
    for (const auto& order : settings.orders)
        command.insert(command.end(), {"--order", order});
    command.push_back(folder);
    command.insert(command.end(), objects.begin(), objects.end());
    process = std::make_unique<ServerProcess>(command);
    const auto line = process->WaitForLine("ready: ");
    port = std::stoi(line.substr(line.rfind(':') + 1));
}

PracticeArchive::~PracticeArchive() {
    Stop();
}

void PracticeArchive::Stop() {
    if (process->Stop() != 0)
        ADD_FAILURE() << "The practice archive did not end well:\n" << process->Output();
}

void PracticeArchive::Restart() {
    Stop();
    Start({});
}

std::string PracticeArchive::Order(const std::string& order) {
    return archive::GiveOrder(folder, order);
}

std::vector<PracticeArchive::Event> PracticeArchive::Seen(const std::string& kind) {
    std::vector<Event> events;
    std::istringstream lines(Order("seen"));
    for (std::string line; std::getline(lines, line);) {
        auto event = ParseEvent(line);
        if (kind.empty() || event.kind == kind)
            events.push_back(std::move(event));
    }
    return events;
}

std::vector<PracticeArchive::Event> PracticeArchive::WaitForSeen(const std::string& kind, std::size_t count) {
    std::vector<Event> events;
    if (!ProcessEventsUntil([&] { return (events = Seen(kind)).size() >= count; }))
        throw std::runtime_error("The practice archive did not see " + std::to_string(count) + " x " + kind);
    return events;
}

} // namespace test
