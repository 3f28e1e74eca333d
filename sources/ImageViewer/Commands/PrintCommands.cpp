#include "ImageViewer/Commands/PrintCommands.h"

#include "ImageViewer/Commands/StudyQuestions.h"
#include "ImageViewer/Dialogs/DMPrintDlg.h"
#include "ImageViewer/Printing/DMPrintController.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "ImageViewer/Views/ShownFrame.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterList.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/System/NativePath.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextCase.h"
#include "Platform/Texts/TextIds.h"
#include "Reporting/Exporters/DMFileExporter.h"
#include "Reporting/Exporters/ExportFiles.h"
#include "Reporting/Exporters/PaperPrinting.h"

#include <QDir>
#include <QPrinter>

namespace {

bool IsFolder(const std::string& path) {
    std::error_code error;
    return !path.empty() && std::filesystem::is_directory(platform::NativePath(path), error);
}

std::optional<std::string> AskForFile(const DMFileExporter& exporter, const std::string& folder) {
    const std::string extension = exporter.GetExtension();
    const auto proposed = FindFreeFileName(platform::NativePath(folder), "Image", extension);
    return platform::ShowFileDialog({.kind = platform::FileDialogKind::SaveFile,
                                     .title = "Export",
                                     .start = platform::DrivePath(proposed),
                                     .filter = exporter.GetType() + " (*." + extension + ")",
                                     .replacesFiles = false});
}

void TakeFile(const std::filesystem::path& file, DMFileExporter& exporter) {
    exporter.SetFolder(platform::DrivePath(file.parent_path()));
    const bool hasExtension =
        platform::ToLower(file.extension().string()) == "." + platform::ToLower(exporter.GetExtension());
    exporter.SetBaseFileName((hasExtension ? file.stem() : file.filename()).string());
}

// False: the user has cancelled, or the printer has a folder that is away. No film would come from another one.
bool AskForDestination(DMExporter& exporter) {
    constexpr unsigned selectSpoolDirectory = 5255;
    auto* const files = dynamic_cast<DMFileExporter*>(&exporter);
    if (!files && !exporter.GetFolder().empty()) {
        platform::ShowMessageBox("Nothing was printed: the spool directory of the printer cannot be reached.\n" +
                                 exporter.GetFolder());
        return false;
    }
    std::string folder = ReadText(Setting::ExportFolder);
    if (!IsFolder(folder))
        folder = platform::DrivePath(QDir::homePath().toStdString());
    const auto chosen = files ? AskForFile(*files, folder)
                              : platform::ShowFileDialog({.kind = platform::FileDialogKind::Folder,
                                                          .title = platform::LoadString(selectSpoolDirectory),
                                                          .start = folder});
    if (!chosen)
        return false;
    if (files)
        TakeFile(platform::NativePath(*chosen), *files);
    else
        exporter.SetFolder(*chosen);
    WriteText(Setting::ExportFolder, exporter.GetFolder());
    return true;
}

// Whoever hands a picture on has to know it from another patient's, which may have the name that was chosen.
void TellNewNames(const DMExporter& exporter) {
    const auto& files = exporter.GetFiles();
    const std::string& chosen = exporter.GetBaseFileName();
    if (chosen.empty() || files.empty() || (files.size() == 1 && files.front().stem() == chosen))
        return;
    constexpr std::size_t mostNames = 10;
    std::string text = "Saved as";
    for (std::size_t index = 0; index < std::min(mostNames, files.size()); ++index)
        text += "\n" + files[index].filename().string();
    if (files.size() > mostNames)
        text +=
            "\nand " + std::to_string(files.size() - mostNames) + " more, up to " + files.back().filename().string();
    platform::ShowMessageBox(text, platform::MessageBoxIcon::Information);
}

} // namespace

const platform::CommandMap& PrintCommands::GetCommandMap() const {
    using Commands = PrintCommands;
    static const platform::CommandMap map(CommandTarget::GetCommandMap(),
                                          {
                                              {command::Print, &Commands::OnPrint, &Commands::OnUpdatePrint},
                                              {command::Export, &Commands::OnPrint, &Commands::OnUpdatePrint},
                                          });
    return map;
}

void PrintCommands::OnUpdatePrint(platform::CommandState& state) {
    state.enabled = view.GetState().GetFrame().IsValid();
}

// Frames are taken after the last dialog: as long as one is open, they may go.
void PrintCommands::OnPrint(unsigned id) {
    const ShownFrame shown(view);
    DMLumedraDoc& document = view.GetLumedraDocument();
    ShownOverlays proposal = view.GetState().GetLook().shownOverlays;
    if (id == command::Print) // a sheet without a name may be taken for somebody else's
        proposal.at(static_cast<std::size_t>(OverlayType::Dicom)) = true;
    DMPrintDlg dialog(document.GetPrinters(), id == command::Export ? "Bitmap" : "", proposal,
                      document.GetFrameSelection(), &view);
    if (dialog.DoModal() != platform::IDOK || !shown.IsStillShown())
        return;
    DMPrintController controller(dialog.GetPrinter(), dialog.GetColumns(), dialog.GetRows(), dialog.GetShownOverlays(),
                                 view);
    DMExporter& exporter = controller.GetExporter();
    std::optional<QPrinter> paper;
    if (!exporter.UsesFolder()) {
        if (!CheckPrintServer())
            return;
        paper.emplace(QPrinter::HighResolution);
        if (!AskForPrinter(*paper, view.window()))
            return;
    } else if (!IsFolder(exporter.GetFolder()) && !AskForDestination(exporter)) {
        return;
    }
    const bool isOfSelection = dialog.GetMode() == DMPrintDlg::Mode::SelectedImages;
    if ((isOfSelection && !IsSelectionComplete(document)) || !shown.IsStillShown())
        return;

    if (isOfSelection)
        controller.AddSelectedFrames();
    else if (dialog.GetMode() == DMPrintDlg::Mode::Monitor)
        controller.AddMonitorFrames();
    else
        controller.AddCurrentFrame();
    if (paper)
        controller.PrintPages(*paper);
    else
        controller.ExportPages();
    TellNewNames(exporter);
    if (const int missing = controller.CountMissingFrames(); missing > 0)
        platform::ShowMessageBox(platform::FormatString(text::ImagesNotPrinted, {std::to_string(missing)}));
}
