#include "LumedraGUI/Dialogs/Archives/DMDataBaseLocationEditDialog.h"

#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraGUI/Dialogs/Common/FieldChecks.h"
#include "Platform/Dialogs/IpAddressEdit.h"
#include "Platform/Dialogs/NumberEdit.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Searches/DMDicomConnectivityConfiguration.h"

#include <QAbstractButton>
#include <QCheckBox>
#include <QComboBox>
#include <QLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using platform::IpAddressEdit;

namespace {

constexpr int nameEdit = 5668, archiveButton = 5794, mediumButton = 5795;
constexpr int addressEdit = 5702, portEdit = 5673, aeTitleEdit = 5644, spoolEdit = 5679, browseSpool = 5519,
              qualityList = 5981;
constexpr int dicomDirEdit = 5650, browseDicomDir = 5520, workingDirectoryBox = 5574;

constexpr ArchiveLocationType types[] = {ArchiveLocationType::Archive, ArchiveLocationType::DicomDir};

int GetButton(ArchiveLocationType type) {
    const auto* const found = std::ranges::find(types, type);
    return found == std::end(types) ? -1 : static_cast<int>(found - types);
}

// Fields below a button are for it alone.
QLayout* Indent(QLayout* fields) {
    constexpr int indentation = 24;
    fields->setContentsMargins(indentation, 0, 0, 0);
    return fields;
}

} // namespace

DMDataBaseLocationEditDialog::DMDataBaseLocationEditDialog(const DMArchiveLocation& edited,
                                                           std::vector<std::string> otherNames,
                                                           const DMDicomConnectivityConfiguration& workstation,
                                                           QWidget* parent)
    : Dialog("Archive Location Edit", parent),
      location(edited),
      otherNames(std::move(otherNames)),
      name(edited.GetName()),
      type(GetButton(edited.GetLocationType())),
      port(edited.GetPort()),
      aeTitle(edited.GetAETitle()),
      spoolDirectory(edited.GetSpoolDirectory()),
      useWorkingDirectory(edited.GetUseWorkingDirectory()) {
    if (!useWorkingDirectory)
        dicomDirDirectory = edited.GetDicomDirDirectory();
    QLayout* const nameRow = Row({"Archive Location &Name:", New<QLineEdit>(nameEdit)});
    auto* const archive = New<QRadioButton>(archiveButton, "Archive is a DICOM &Archive");
    QLayout* const archiveFields = NewArchiveFields(workstation);
    auto* const medium = New<QRadioButton>(mediumButton, "Archive is a &DICOMDIR");
    QLayout* const mediumFields = NewMediumFields();
    const std::string master = platform::LoadString(edited.IsMaster() ? text::MasterYes : text::MasterNo);
    SetContent(Column({nameRow, archive, archiveFields, medium, mediumFields, master}));

    Bind(nameEdit, name);
    BindChoice({archiveButton, mediumButton}, type);
    WriteControls();
    for (const int button : {archiveButton, mediumButton, workingDirectoryBox})
        OnClick(button, [this] { EnableFields(); });
    EnableFields();
    if (edited.IsReadOnly() && !GetPermission().IsAdministrator())
        MarkReadOnly();
}

QLayout* DMDataBaseLocationEditDialog::NewArchiveFields(const DMDicomConnectivityConfiguration& workstation) {
    QLayout* const fields = Grid({
        {"&IP Address:", New<IpAddressEdit>(addressEdit)},
        {"&Port Number:", New<platform::NumberEdit>(portEdit)},
        {"Application &Entity Title:", New<QLineEdit>(aeTitleEdit)},
        {"&Spool Directory:", New<QLineEdit>(spoolEdit), New<QPushButton>(browseSpool, "...")},
        {"Image Transfer &Quality:", New<QComboBox>(qualityList)},
    });
    Control<IpAddressEdit>(addressEdit)->SetAddress(location.GetIPAddress());
    Bind(portEdit, port, 1, 65535);
    Bind(aeTitleEdit, aeTitle);
    Bind(spoolEdit, spoolDirectory);
    std::vector<std::pair<std::string, int>> qualities;
    for (int quality = 0; quality <= 2; ++quality)
        qualities.emplace_back(DMArchiveLocation::GetImageQualityName(quality), quality);
    FillCombo(qualityList, qualities, location.GetImageQuality());
    OnClick(browseSpool, [this] {
        BrowseInto(spoolEdit, platform::FileDialogKind::Folder, platform::LoadString(text::SelectSpoolDirectory));
    });
    return Indent(Column({fields, Explanation("The archive sends images to \"" + workstation.GetAETitle() +
                                              "\", port " + std::to_string(workstation.GetPort()) +
                                              ". It has to know this title with the address of this workstation.")}));
}

QLayout* DMDataBaseLocationEditDialog::NewMediumFields() {
    QLayout* const fields =
        Column({Row({"DICOMDIR pat&h:", New<QLineEdit>(dicomDirEdit), New<QPushButton>(browseDicomDir, "...")}),
                New<QCheckBox>(workingDirectoryBox, "Use the &working directory")});
    Bind(dicomDirEdit, dicomDirDirectory);
    Bind(workingDirectoryBox, useWorkingDirectory);
    OnClick(browseDicomDir, [this] {
        BrowseInto(dicomDirEdit, platform::FileDialogKind::Folder, platform::LoadString(text::SelectDicomdir));
    });
    return Indent(fields);
}

void DMDataBaseLocationEditDialog::EnableFields() {
    const bool isArchive = Control<QAbstractButton>(archiveButton)->isChecked();
    const bool isMedium = Control<QAbstractButton>(mediumButton)->isChecked();
    const bool hasPath = !Control<QAbstractButton>(workingDirectoryBox)->isChecked();
    Enable({addressEdit, portEdit, aeTitleEdit, spoolEdit, browseSpool, qualityList}, isArchive);
    Enable({workingDirectoryBox}, isMedium);
    Enable({dicomDirEdit, browseDicomDir}, isMedium && hasPath);
}

void DMDataBaseLocationEditDialog::OnOK() {
    if (!ReadControls() || !Accept(nameEdit, CheckName(name, otherNames)))
        return;
    const bool isMedium = type == GetButton(ArchiveLocationType::DicomDir);
    const auto address = Control<IpAddressEdit>(addressEdit)->GetAddress();
    if (!isMedium && (!Accept(addressEdit, CheckAddress(address)) || !Accept(aeTitleEdit, CheckAETitle(aeTitle))))
        return;
    if (isMedium && !useWorkingDirectory && dicomDirDirectory.empty())
        return (void)Refuse(dicomDirEdit, "Please choose the folder in which the DICOMDIR is.");

    location.SetName(name);
    if (type >= 0)
        location.SetLocationType(types[type]);
    location.SetIPAddress(address.value_or(location.GetIPAddress()));
    location.SetPort(port);
    location.SetAETitle(aeTitle);
    location.SetSpoolDirectory(spoolDirectory);
    location.SetImageQuality(GetChosen(qualityList).value_or(location.GetImageQuality()));
    location.SetDicomDirDirectory(useWorkingDirectory ? std::string() : dicomDirDirectory);
    location.SetUseWorkingDirectory(useWorkingDirectory);
    location.SetReadOnly(GetPermission().IsAdministrator()); // then it is for all users of the workstation
    EndDialog(platform::IDOK);
}
