#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

// Other programs. They get their arguments one by one and never pass through a command interpreter. Paths may be in
// drive form; a name without a folder is looked up along the search path.
namespace platform {

bool HasProgram(const std::string& program); // which the user may start

// Does not wait for the program's end, and leaves it running when this one ends. False when it cannot be started.
// Without a folder it works in ours.
bool StartProcess(const std::string& program, const std::vector<std::string>& arguments,
                  const std::string& folder = {});

// Of a command line that somebody has written into the settings. Double quotes hold blanks together.
std::vector<std::string> SplitArguments(const std::string& commandLine);

struct ProcessOptions {
    std::string* output = nullptr; // takes what the program writes; null: it goes where ours goes
    std::stop_token stop;          // asks the program to end
};

// Waits for the program's end and answers its exit code; nothing when it could not be started or was killed.
std::optional<int> RunProcess(const std::string& program, const std::vector<std::string>& arguments,
                              const ProcessOptions& options = {});

enum class OpenResult { Opened, NotFound, AccessDenied, NoApplication };

// Has the desktop show a file with the application for its type.
OpenResult OpenDocument(const std::string& file);

} // namespace platform
