#pragma once

#include <optional>
#include <string>

namespace platform {

enum class FileDialogKind { Folder, OpenFile, SaveFile };

struct FileDialogRequest {
    FileDialogKind kind = FileDialogKind::OpenFile;
    std::string title;
    std::string start;                    // the folder or file that it proposes
    std::string filter = "All files (*)"; // several are parted by ";;"
    bool replacesFiles = true;            // it asks before the user saves under a name that exists
};

// Has the user choose a file or folder; nothing when the user cancels. Paths are in the form that settings keep, with a
// drive letter. May be called from any thread.
std::optional<std::string> ShowFileDialog(const FileDialogRequest& request);

// Takes the user's place, for tests.
class FileDialogPresenter {
public:
    virtual ~FileDialogPresenter() = default;
    virtual std::optional<std::string> Show(const FileDialogRequest& request) = 0;
};

// Null brings the ordinary dialogs back. Returns the presenter that was in place.
FileDialogPresenter* SetFileDialogPresenter(FileDialogPresenter* presenter);

} // namespace platform
