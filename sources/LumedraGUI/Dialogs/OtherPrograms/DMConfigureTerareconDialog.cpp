#include "LumedraGUI/Dialogs/OtherPrograms/DMConfigureTerareconDialog.h"

#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraGUI/Dialogs/Common/FieldChecks.h"
#include "LumedraGUI/Dialogs/Searches/DMSelectDICOMTagDialog.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRegularExpression>

namespace {

constexpr int executableEdit = 5652, browseButton = 5519, parametersEdit = 5670, defaultParameters = 5526;
constexpr int tagList = 5712, addButton = 5517, removeButton = 5538, defaultTags = 5546;

std::string HidePassword(const std::string& parameters) {
    static const QRegularExpression password("(^|\\s)-p\\s+\\S+");
    return QString::fromStdString(parameters).replace(password, "\\1-p ****").toStdString();
}

} // namespace

DMConfigureTerareconDialog::DMConfigureTerareconDialog(const DMTerareconConfiguration& edited, QWidget* parent)
    : Dialog("Configure Terarecon", parent), configuration(edited) {
    if (!GetPermission().IsAdministrator())
        configuration.parameters = HidePassword(configuration.parameters);
    QLayout* const fields = Grid({
        {"&Executable path:", New<QLineEdit>(executableEdit), New<QPushButton>(browseButton, "&Browse...")},
        {"Executable &parameters:", New<QLineEdit>(parametersEdit), New<QPushButton>(defaultParameters, "&Default")},
    });
    SetContent(Column({fields, NewTags()}));
    constexpr int lettersOfParameters = 60;
    Control(parametersEdit)->setMinimumWidth(lettersOfParameters * fontMetrics().averageCharWidth());
    Bind(executableEdit, configuration.executable);
    Bind(parametersEdit, configuration.parameters);
    OnClick(browseButton, [this] {
        BrowseInto(executableEdit, platform::FileDialogKind::OpenFile, platform::LoadString(text::BrowseTerarecon));
    });
    OnClick(defaultParameters,
            [this] { platform::SetControlText(*Control(parametersEdit), GetDefaultTerareconParameters()); });
}

QWidget* DMConfigureTerareconDialog::NewTags() {
    tags = New<QListWidget>(tagList);
    tags->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored); // as high as the buttons beside it
    QLayout* const buttons = Column({New<QPushButton>(addButton, "&Add..."), New<QPushButton>(removeButton, "&Remove"),
                                     New<QPushButton>(defaultTags, "De&fault")});
    ShowTags(configuration.dicomTags);
    OnClick(addButton, [this] { AddTag(); });
    OnClick(removeButton, [this] { delete tags->currentItem(); });
    OnClick(defaultTags, [this] { ShowTags(DMTerareconConfiguration().dicomTags); });
    return Group("DICOM Tags", {Row({tags, buttons}), Explanation("Their values take the places of the %s in the "
                                                                  "parameters, in this order.")});
}

// Those that the workstation does not know are left out.
void DMConfigureTerareconDialog::ShowTags(const std::vector<DWORD>& shown) {
    tags->clear();
    for (const DWORD tag : shown)
        if (const auto name = DMPACSMetaModel::GetInstance().GetTagName(tag))
            (new QListWidgetItem(QString::fromStdString(*name), tags))->setData(Qt::UserRole, tag);
    tags->setCurrentRow(0);
}

void DMConfigureTerareconDialog::AddTag() {
    if (tags->count() >= static_cast<int>(DMTerareconConfiguration::maximumNumberOfTags))
        return (void)Refuse(tagList, platform::LoadString(text::TooManyDicomTags));
    DMSelectDICOMTagDialog dialog(this);
    if (dialog.DoModal() != platform::IDOK)
        return;
    auto* const entry = new QListWidgetItem(QString::fromStdString(dialog.GetSelectedTagName()), tags);
    entry->setData(Qt::UserRole, dialog.GetSelectedTag());
    tags->setCurrentItem(entry);
    tags->setFocus(); // the Return key confirms the dialog
}

void DMConfigureTerareconDialog::OnOK() {
    if (!ReadControls() || !Accept(executableEdit, CheckProgram(configuration.executable)))
        return;
    configuration.dicomTags.clear();
    for (int row = 0; row < tags->count(); ++row)
        configuration.dicomTags.push_back(tags->item(row)->data(Qt::UserRole).toUInt());
    EndDialog(platform::IDOK);
}
