#pragma once

#include <string>
#include <system_error>

enum class DiscMessage {
    NoTemporaryDirectory = 1,
    NoSessionDirectory = 2,
    NoDicomDirectory = 3,
    CannotReachDirectory = 4,
    CannotCreateSessionFile = 10,
    SessionNotFound = 11,
    SessionFileUnreadable = 12,
    CannotRemoveNotEmpty = 13,
    CannotRemoveReadOnly = 14,
    CannotRemoveNotFound = 15,
    CannotRemove = 16,
    UnknownFormat = 17,
    NoRoom = 18
};

// The value stands in place of the text's mark.
void ShowMessage(DiscMessage message, const std::string& value = {});

void ReportRemoveFailure(const std::string& path, const std::error_code& error);
