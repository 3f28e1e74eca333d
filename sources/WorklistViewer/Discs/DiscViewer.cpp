#include "WorklistViewer/Discs/DiscViewer.h"

#include "Disctor/DiscSession.h"
#include "Disctor/Disctor.h"
#include "Platform/Dialogs/FileDialog.h"
#include "Platform/System/NativePath.h"
#include "Platform/Texts/StringTable.h"
#include "WorklistViewer/Discs/DiscDialogs.h"

#include <QCoreApplication>

namespace {

namespace fs = std::filesystem;

constexpr unsigned wantsViewer = 4066;
constexpr unsigned wantsNoViewer = 4071;
constexpr unsigned findViewerFile = 4074;

constexpr const char* viewerFiles[] = {"view-images", "Lumedra", "libQorLogMgr.so", "libDisctor.so"};

// The libraries lie in a folder beside the program's.
bool AddFile(const DiscSession& disc, const std::string& folder, const std::string& name) {
    const fs::path libraryFile = fs::path(folder).parent_path() / "lib" / name;
    for (const fs::path& file : {fs::path(folder) / name, libraryFile})
        if (AddFileToCD(disc.GetNumber(), file.c_str(), 1) != 0)
            return true;
    Show(platform::FormatString(findViewerFile, {name}));
    const auto chosen = platform::ShowFileDialog({.title = name, .start = platform::DrivePath(libraryFile)});
    return chosen && AddFileToCD(disc.GetNumber(), chosen->c_str(), 1) != 0;
}

bool AddFiles(const DiscSession& disc, const std::string& folder) {
    for (const char* const& name : viewerFiles)
        if (!AddFile(disc, folder, name)) {
            for (const char* const* added = viewerFiles; added != &name; ++added)
                RemoveRootFile(disc.GetNumber(), *added);
            return false;
        }
    return true;
}

} // namespace

bool AddViewer(const DiscSession& disc) {
    return !Ask(platform::LoadString(wantsViewer), true) ||
           AddFiles(disc, QCoreApplication::applicationDirPath().toStdString()) ||
           Ask(platform::LoadString(wantsNoViewer));
}
