#include "Platform/Dialogs/FileDialog.h"

#include "Platform/System/NativePath.h"
#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/WaitCursor.h"

#include <QFileDialog>

#include <atomic>

namespace platform {

namespace {

std::atomic<FileDialogPresenter*> presenterInPlace = nullptr;

QString AskUser(const FileDialogRequest& request) {
    QWidget* const parent = GetWindowInUse();
    const QString title = QString::fromStdString(request.title);
    const QString start = QString::fromStdString(NativePath(request.start).string());
    const QString filter = QString::fromStdString(request.filter);
    switch (request.kind) {
    case FileDialogKind::Folder:
        return QFileDialog::getExistingDirectory(parent, title, start);
    case FileDialogKind::OpenFile:
        return QFileDialog::getOpenFileName(parent, title, start, filter);
    case FileDialogKind::SaveFile:
        return QFileDialog::getSaveFileName(parent, title, start, filter, nullptr,
                                            request.replacesFiles ? QFileDialog::Options()
                                                                  : QFileDialog::DontConfirmOverwrite);
    }
    return {};
}

std::optional<std::string> ShowToUser(const FileDialogRequest& request) {
    const WaitCursorPause pause;
    const QString chosen = AskUser(request);
    return chosen.isEmpty() ? std::nullopt : std::optional(DrivePath(chosen.toStdString()));
}

} // namespace

std::optional<std::string> ShowFileDialog(const FileDialogRequest& request) {
    std::optional<std::string> chosen;
    RunOnUserInterfaceThread([&] {
        FileDialogPresenter* const presenter = presenterInPlace;
        chosen = presenter ? presenter->Show(request) : ShowToUser(request);
    });
    return chosen;
}

FileDialogPresenter* SetFileDialogPresenter(FileDialogPresenter* presenter) {
    return presenterInPlace.exchange(presenter);
}

} // namespace platform
