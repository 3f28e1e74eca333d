#include "Disctor/Messages.h"

#include "Platform/Dialogs/MessageBox.h"

namespace {

std::string GetText(DiscMessage message) {
    switch (message) {
    case DiscMessage::NoTemporaryDirectory:
        return "Temporary directory could not be made";
    case DiscMessage::NoSessionDirectory:
        return "Session directory could not be made";
    case DiscMessage::NoDicomDirectory:
        return "DICOM directory could not be made";
    case DiscMessage::CannotReachDirectory:
        return "Cannot reach directory %s";
    case DiscMessage::CannotCreateSessionFile:
        return "Cannot create session file";
    case DiscMessage::SessionNotFound:
        return "session %s not found";
    case DiscMessage::SessionFileUnreadable:
        return "session file %s could not be read";
    case DiscMessage::CannotRemoveNotEmpty:
        return "Cannot remove directory %s, is not empty";
    case DiscMessage::CannotRemoveReadOnly:
        return "Cannot remove file/directory %s, is readonly";
    case DiscMessage::CannotRemoveNotFound:
        return "Cannot remove file/directory %s, not found";
    case DiscMessage::CannotRemove:
        return "Cannot remove file/directory %s, general error";
    case DiscMessage::UnknownFormat:
        return "The second disc format is not implemented";
    case DiscMessage::NoRoom:
        return "No room in %s";
    }
    return {};
}

} // namespace

void ShowMessage(DiscMessage message, const std::string& value) {
    std::string text = GetText(message);
    if (const auto mark = text.find("%s"); mark != std::string::npos)
        text.replace(mark, 2, value);
    platform::ShowMessageBox(text);
}

void ReportRemoveFailure(const std::string& path, const std::error_code& error) {
    const bool isReadOnly = error == std::errc::permission_denied || error == std::errc::read_only_file_system;
    ShowMessage(error == std::errc::directory_not_empty         ? DiscMessage::CannotRemoveNotEmpty
                : error == std::errc::no_such_file_or_directory ? DiscMessage::CannotRemoveNotFound
                : isReadOnly                                    ? DiscMessage::CannotRemoveReadOnly
                                                                : DiscMessage::CannotRemove,
                path);
}
