#pragma once

#include "QorLogMgr/ThreadLogQueue.h"

#include <filesystem>
#include <string>

// Writes messages as records to the file of their day and to the standard output. Records are gathered and written
// together, at the latest by Flush; no file stays open.
class LogWriter {
public:
    explicit LogWriter(const std::filesystem::path& folder) : folder(folder) {}

    void Write(const QueuedLogMessage& message, unsigned threadId);
    void Flush();

private:
    const std::filesystem::path& folder;
    std::string date; // of the gathered records, as in the file's name
    std::string fileText;
    std::string outputText;
};
