#include "ImageViewer/Dialogs/DMPrintDlg.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterList.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Images/DMFrameSelection.h"

#include <QCheckBox>
#include <QComboBox>
#include <QRadioButton>

#include <cstdio>

namespace {

enum Controls { printerList = 6280, layoutList, currentImage, selectedImages, monitor, firstOverlay };

int FindProposal(const DMPrinterList& printers, const std::string& type) {
    const auto found = std::ranges::find_if(
        printers, [&](const auto& printer) { return type.empty() ? printer->isDefault : printer->IsType(type); });
    return found == printers.end() ? 0 : static_cast<int>(found - printers.begin());
}

// "2X3" has two columns.
bool ParseLayout(const std::string& text, int& columns, int& rows) {
    constexpr int most = 20;
    char separator = 0, rest = 0;
    const auto isNumber = [](int number) { return number > 0 && number <= most; };
    return std::sscanf(text.c_str(), "%d %c %d %c", &columns, &separator, &rows, &rest) == 3 &&
           (separator == 'X' || separator == 'x') && isNumber(columns) && isNumber(rows);
}

} // namespace

DMPrintDlg::DMPrintDlg(const DMPrinterList& printers, const std::string& type, const ShownOverlays& shownOverlays,
                       const DMFrameSelection& selection, QWidget* parent)
    : Dialog(type.empty() ? "Print" : "Export", parent),
      printers(printers),
      shownOverlays(shownOverlays),
      mode(static_cast<int>(selection.GetCount() > 1 ? Mode::SelectedImages : Mode::CurrentImage)) {
    auto* const printer = New<QComboBox>(printerList);
    auto* const layout = New<QComboBox>(layoutList);
    const auto newBox = [this](OverlayType overlay, const char* text) {
        const int id = firstOverlay + static_cast<int>(overlay);
        auto* const box = New<QCheckBox>(id, text);
        Bind(id, this->shownOverlays.at(static_cast<std::size_t>(overlay)));
        return box;
    };
    SetContent(Column({
        Grid({{"&Printer:", printer}}),
        Group("Images", Column({
                            New<QRadioButton>(currentImage, "&Current Image"),
                            Row({New<QRadioButton>(selectedImages, "&Selected Images"), "&Layout:", layout}),
                            New<QRadioButton>(monitor, "&Monitor"),
                        })),
        Group("Overlays",
              Grid({
                  {newBox(OverlayType::Annotations, "&Annotations"), newBox(OverlayType::ScoutLines, "Sc&out Lines")},
                  {newBox(OverlayType::Dicom, "&DICOM"), newBox(OverlayType::Modality, "Modal&ity")},
                  {newBox(OverlayType::Shutters, "S&hutters"), newBox(OverlayType::Position, "Posi&tion")},
              })),
    }));
    for (const std::string& name : printers.GetNames())
        printer->addItem(QString::fromStdString(name));
    printer->setCurrentIndex(FindProposal(printers, type));
    layout->setEditable(true);
    for (const std::string& text : SplitString(printers.GetLayouts(), '\\'))
        layout->addItem(QString::fromStdString(text));
    layout->setCurrentText(QString::fromStdString(printers.GetDefaultLayout()));
    setTabOrder(Control(selectedImages), layout);
    BindChoice({currentImage, selectedImages, monitor}, mode);
    WriteControls();

    Enable({selectedImages}, selection.GetCount() > 0);
    const auto enableLayout = [this] { Enable({layoutList}, Control<QRadioButton>(selectedImages)->isChecked()); };
    for (const int id : {currentImage, selectedImages, monitor})
        OnClick(id, enableLayout);
    enableLayout();
}

const DMPrinterConfiguration& DMPrintDlg::GetPrinter() const {
    return *printers.GetPrinter(Control<QComboBox>(printerList)->currentIndex());
}

void DMPrintDlg::OnOK() {
    if (!ReadControls())
        return;
    if (!printers.GetPrinter(Control<QComboBox>(printerList)->currentIndex()))
        return (void)Refuse(printerList, "Please choose a printer.");
    const std::string layout = platform::GetControlText(*Control(layoutList));
    if (GetMode() != Mode::SelectedImages)
        columns = rows = 1;
    else if (!ParseLayout(layout, columns, rows))
        return (void)Refuse(layoutList, platform::LoadString(text::IllegalLayout) + " " + layout);
    EndDialog(platform::IDOK);
}
