#include "Platform/System/Process.h"

#include "Platform/System/NativePath.h"

#include <QMimeDatabase>
#include <QProcess>
#include <QStandardPaths>

#include <unistd.h>

namespace platform {

namespace {

QString ToProgram(const std::string& program) {
    const bool hasFolder = program.find_first_of("\\/:") != std::string::npos;
    return QString::fromStdString(hasFolder ? NativePath(program).string() : program);
}

QStringList ToArguments(const std::vector<std::string>& texts) {
    QStringList arguments;
    for (const auto& text : texts)
        arguments.append(QString::fromStdString(text));
    return arguments;
}

bool HasApplication(const QString& file) {
    const QString type = QMimeDatabase().mimeTypeForFile(file).name();
    QProcess query;
    query.start("xdg-mime", {"query", "default", type});
    return query.waitForFinished() && !query.readAllStandardOutput().trimmed().isEmpty();
}

} // namespace

bool HasProgram(const std::string& program) {
    return !QStandardPaths::findExecutable(ToProgram(program)).isEmpty();
}

bool StartProcess(const std::string& program, const std::vector<std::string>& arguments, const std::string& folder) {
    return QProcess::startDetached(ToProgram(program), ToArguments(arguments), QString::fromStdString(folder));
}

std::vector<std::string> SplitArguments(const std::string& commandLine) {
    std::vector<std::string> arguments;
    for (const QString& argument : QProcess::splitCommand(QString::fromStdString(commandLine)))
        arguments.push_back(argument.toStdString());
    return arguments;
}

std::optional<int> RunProcess(const std::string& program, const std::vector<std::string>& arguments,
                              const ProcessOptions& options) {
    constexpr int pollTime = 100; // ms
    QProcess process;
    process.setProcessChannelMode(options.output ? QProcess::MergedChannels : QProcess::ForwardedChannels);
    process.start(ToProgram(program), ToArguments(arguments));
    if (!process.waitForStarted())
        return std::nullopt;
    while (!process.waitForFinished(pollTime) && process.state() != QProcess::NotRunning)
        if (options.stop.stop_requested())
            process.terminate();
    if (options.output)
        *options.output = process.readAll().toStdString();
    if (process.exitStatus() != QProcess::NormalExit)
        return std::nullopt;
    return process.exitCode();
}

OpenResult OpenDocument(const std::string& file) {
    const auto path = NativePath(file);
    if (access(path.c_str(), F_OK) != 0)
        return OpenResult::NotFound;
    if (access(path.c_str(), R_OK) != 0)
        return OpenResult::AccessDenied;
    const auto name = QString::fromStdString(std::filesystem::absolute(path).string());
    const bool isShown = HasApplication(name) && QProcess::startDetached("xdg-open", {name});
    return isShown ? OpenResult::Opened : OpenResult::NoApplication;
}

} // namespace platform
