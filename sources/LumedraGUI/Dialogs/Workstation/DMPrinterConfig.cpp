#include "LumedraGUI/Dialogs/Workstation/DMPrinterConfig.h"

#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraGUI/Dialogs/Common/FieldChecks.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Dialogs/IpAddressEdit.h"
#include "Platform/Dialogs/NumberEdit.h"
#include "Platform/System/NativePath.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

#include <charconv>

using platform::IpAddressEdit;
using platform::NumberEdit;

namespace {

constexpr int typeList = 5778, nameEdit = 5771, defaultBox = 5760, colourBox = 5757;
constexpr int widthEdit = 5769, heightEdit = 5768, spoolEdit = 5776, browseSpool = 5756;
constexpr int addressEdit = 5753, portEdit = 5773, priorityList = 5774, aeTitleEdit = 5754, filmSizeList = 5762,
              borderList = 5755, emptyImageList = 5761, minDensityEdit = 5770, maxDensityEdit = 5767,
              magnificationList = 5766, smoothingEdit = 5775, configDataEdit = 5759, orientationList = 5772,
              trimBox = 5777;

constexpr const char* types[] = {"DICOM", "Windows", "Bitmap", "Gif", "Jpeg", "Png", "Tiff"};
constexpr const char* filmSizes[] = {"8INX10IN",  "8_5INX11IN", "10INX12IN", "10INX14IN", "11INX14IN", "11INX17IN",
                                     "14INX14IN", "14INX17IN",  "24CMX24CM", "24CMX30CM", "A4",        "A3"};

// What print servers are told, and how people call it.
struct Choice {
    const char* key;
    unsigned text;
};
using Choices = std::vector<Choice>;
const Choices priorities{{"", 4048}, {"LOW", 4075}, {"MED", 4080}, {"HIGH", 4063}};
const Choices filmColours{{"", 4048}, {"BLACK", 4009}, {"WHITE", 4159}};
const Choices magnifications{{"", 4048}, {"CUBIC", 4044}, {"BILINEAR", 4008}, {"REPLICATE", 4117}, {"NONE", 4000}};
const Choices orientations{{"", 4048}, {"PORTRAIT", 4097}, {"LANDSCAPE", 4070}};

void Fill(QComboBox& list, const Choices& choices, const std::string& key) {
    for (const Choice& choice : choices)
        list.addItem(QString::fromStdString(platform::LoadString(choice.text)), choice.key);
    list.setCurrentIndex(std::max(list.findData(QString::fromStdString(key)), 0));
}

std::string GetKey(const QComboBox& list) {
    return list.currentData().toString().toStdString();
}

std::optional<int> ToNumber(const std::string& text) {
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

bool IsDensity(int number) { // in hundredths of the optical density
    return number >= 0 && number <= 300;
}

// A folder that does not exist is made.
bool IsSpoolDirectory(const std::string& path) {
    const auto folder = platform::NativePath(path);
    std::error_code error;
    return folder.is_absolute() &&
           (std::filesystem::is_directory(folder, error) || std::filesystem::create_directory(folder, error));
}

} // namespace

DMPrinterConfig::DMPrinterConfig(const DMPrinterConfiguration& edited, std::vector<std::string> otherNames,
                                 QWidget* parent)
    : Dialog("Configure Printer", parent), printer(edited), otherNames(std::move(otherNames)), name(edited.GetName()) {
    auto* const nameField = New<QLineEdit>(nameEdit);
    auto* const type = New<QComboBox>(typeList);
    for (const char* const text : types)
        type->addItem(text);
    type->setCurrentText(QString::fromStdString(printer.type.empty() ? "Windows" : printer.type));
    QLayout* const head = Grid({{"Printer &Name:", nameField},
                                {"Printer &Type:", type},
                                {"", New<QCheckBox>(defaultBox, "&Default Printer")},
                                {"", New<QCheckBox>(colourBox, "Supports &Colour")}});
    QWidget* const fileFields = NewFileFields();
    QWidget* const dicomFields = NewDicomFields();
    SetContent(Column({head, fileFields, dicomFields,
                       Explanation("A DICOM printer gets its films from a print spooler, which fetches them from the "
                                   "spool directory.")}));

    Bind(nameEdit, name);
    Bind(defaultBox, printer.isDefault);
    Bind(colourBox, printer.colour);
    WriteControls();
    Enable({defaultBox}, !printer.isDefault); // another one has to take its place
    for (const int id : {typeList, magnificationList})
        connect(Control<QComboBox>(id), &QComboBox::activated, this, platform::Guarded([this] { EnableFields(); }));
    EnableFields();
    if (edited.IsReadOnly() && !GetPermission().IsAdministrator())
        MarkReadOnly();
}

QWidget* DMPrinterConfig::NewFileFields() {
    auto* const width = New<NumberEdit>(widthEdit);
    auto* const height = New<NumberEdit>(heightEdit);
    QWidget* const fields = Group(
        "Pages, in pixels", Grid({
                                {"Maximum &Width:", width},
                                {"Maximum &Height:", height},
                                {"&Spool Directory:", New<QLineEdit>(spoolEdit), New<QPushButton>(browseSpool, "...")},
                            }));
    width->setText(QString::number(printer.width));
    height->setText(QString::number(printer.height));
    Bind(spoolEdit, printer.path);
    OnClick(browseSpool, [this] {
        BrowseInto(spoolEdit, platform::FileDialogKind::Folder, platform::LoadString(text::SelectSpoolDirectory));
    });
    return fields;
}

QWidget* DMPrinterConfig::NewDicomFields() {
    QWidget* const fields = Group(
        "DICOM print server",
        Grid({
            {"Printer &IP Address:", New<IpAddressEdit>(addressEdit), "&Port Number:", New<NumberEdit>(portEdit)},
            {"Application &Entity Title:", New<QLineEdit>(aeTitleEdit), "Priorit&y:", New<QComboBox>(priorityList)},
            {"&Film Size:", New<QComboBox>(filmSizeList), "&Orientation:", New<QComboBox>(orientationList)},
            {"&Border:", New<QComboBox>(borderList), "E&mpty Image:", New<QComboBox>(emptyImageList)},
            {"Minimum Density:", New<QLineEdit>(minDensityEdit), "Maximum Density:", New<QLineEdit>(maxDensityEdit)},
            {"Ma&gnification:", New<QComboBox>(magnificationList), "Smoothing:", New<QLineEdit>(smoothingEdit)},
            {"Configuration Data:", New<QLineEdit>(configDataEdit), "", New<QCheckBox>(trimBox, "Trim Bo&x")},
        }));
    if (const auto address = printer.GetIPAddress()) {
        IpAddressEdit::Address numbers{};
        std::ranges::transform(*address, numbers.begin(), [](int number) { return static_cast<std::uint8_t>(number); });
        Control<IpAddressEdit>(addressEdit)->SetAddress(numbers);
    }
    const std::pair<int, std::string> texts[] = {
        {portEdit, std::to_string(printer.port)},
        {minDensityEdit, printer.minDensity < 0 ? "" : std::to_string(printer.minDensity)},
        {maxDensityEdit, printer.maxDensity < 0 ? "" : std::to_string(printer.maxDensity)},
    };
    for (const auto& [id, text] : texts)
        platform::SetControlText(*Control(id), text);
    Bind(aeTitleEdit, printer.aeTitle);
    Bind(smoothingEdit, printer.smoothing);
    Bind(configDataEdit, printer.configData);
    Fill(*Control<QComboBox>(priorityList), priorities, printer.priority);
    Fill(*Control<QComboBox>(orientationList), orientations, printer.orientation);
    Fill(*Control<QComboBox>(magnificationList), magnifications, printer.magnification);
    for (const auto& [id, value] : {std::pair(borderList, printer.border), {emptyImageList, printer.emptyImage}}) {
        auto& list = *Control<QComboBox>(id);
        list.setEditable(true);
        Fill(list, filmColours, value);
        if (ToNumber(value))
            platform::SetControlText(list, value);
    }
    auto& sizes = *Control<QComboBox>(filmSizeList);
    sizes.setEditable(true);
    for (const char* const size : filmSizes)
        sizes.addItem(size);
    Bind(filmSizeList, printer.filmSize);
    Control<QAbstractButton>(trimBox)->setChecked(printer.trim);
    return fields;
}

void DMPrinterConfig::EnableFields() {
    const std::string type = platform::GetControlText(*Control(typeList));
    const bool isDicom = type == "DICOM";
    const bool isCubic = GetKey(*Control<QComboBox>(magnificationList)) == "CUBIC";
    Enable({widthEdit, heightEdit, spoolEdit, browseSpool}, type != "Windows");
    Enable({addressEdit, portEdit, priorityList, aeTitleEdit, filmSizeList, borderList, emptyImageList, minDensityEdit,
            maxDensityEdit, magnificationList, configDataEdit, orientationList, trimBox},
           isDicom);
    Enable({smoothingEdit}, isDicom && isCubic);
    if (!isCubic)
        platform::SetControlText(*Control(smoothingEdit), "");
}

void DMPrinterConfig::OnOK() {
    if (!ReadControls() || !Accept(nameEdit, CheckName(name, otherNames)))
        return;
    printer.SetName(name);
    printer.type = platform::GetControlText(*Control(typeList));
    if (!printer.IsType("Windows") && !ReadFileFields())
        return;
    if (printer.IsType("DICOM") && !ReadDicomFields())
        return;
    printer.SetReadOnly(GetPermission().IsAdministrator()); // then it is for all users of the workstation
    EndDialog(platform::IDOK);
}

bool DMPrinterConfig::ReadFileFields() {
    constexpr int smallest = 1024;
    const std::tuple<int, int&, unsigned> sides[] = {{widthEdit, printer.width, text::PrinterWidthTooSmall},
                                                     {heightEdit, printer.height, text::PrinterHeightTooSmall}};
    for (const auto& [id, side, refusal] : sides) {
        side = ToNumber(platform::GetControlText(*Control(id))).value_or(0);
        if (side < smallest)
            return Refuse(id, platform::FormatString(refusal, {std::to_string(smallest)}));
    }
    if (printer.path.empty()) // the user is asked for the place of files
        return !printer.IsType("DICOM") || Refuse(spoolEdit, "Enter the spool directory of the print spooler.");
    if (IsSpoolDirectory(printer.path))
        return true;
    return Refuse(spoolEdit, platform::FormatString(text::CannotMakeSpoolDirectory, {printer.path}));
}

bool DMPrinterConfig::ReadDicomFields() {
    const auto address = Control<IpAddressEdit>(addressEdit)->GetAddress();
    if (!Accept(addressEdit, CheckAddress(address)))
        return false;
    printer.SetIPAddress({(*address)[0], (*address)[1], (*address)[2], (*address)[3]});
    printer.port = ToNumber(platform::GetControlText(*Control(portEdit))).value_or(0);
    if (printer.port < 1 || printer.port > 65535)
        return Refuse(portEdit, printer.port == 0 ? platform::LoadString(text::PrinterPortIsZero)
                                                  : "Ports have numbers up to 65535.");
    printer.priority = GetKey(*Control<QComboBox>(priorityList));
    printer.orientation = GetKey(*Control<QComboBox>(orientationList));
    printer.magnification = GetKey(*Control<QComboBox>(magnificationList));
    printer.trim = Control<QAbstractButton>(trimBox)->isChecked();
    return Accept(aeTitleEdit, CheckAETitle(printer.aeTitle)) &&
           ReadFilmColour(borderList, text::IllegalBorderDensity, printer.border) &&
           ReadFilmColour(emptyImageList, text::IllegalEmptyImageDensity, printer.emptyImage) &&
           ReadDensity(minDensityEdit, text::IllegalMinimumDensity, printer.minDensity) &&
           ReadDensity(maxDensityEdit, text::IllegalMaximumDensity, printer.maxDensity);
}

// An empty field leaves the density to the print server.
bool DMPrinterConfig::ReadDensity(int id, unsigned refusal, int& density) {
    const std::string text = platform::GetControlText(*Control(id));
    density = text.empty() ? -1 : ToNumber(text).value_or(-1);
    return text.empty() || IsDensity(density) || Refuse(id, platform::FormatString(refusal, {text}));
}

// One of the list, or a density.
bool DMPrinterConfig::ReadFilmColour(int id, unsigned refusal, std::string& value) {
    const auto& list = *Control<QComboBox>(id);
    const std::string text = platform::GetControlText(list);
    const int known = list.findText(QString::fromStdString(text));
    if (known < 0 && !IsDensity(ToNumber(text).value_or(text.empty() ? 0 : -1)))
        return Refuse(id, platform::FormatString(refusal, {text}));
    value = known < 0 ? text : list.itemData(known).toString().toStdString();
    return true;
}
