#include "WorklistViewer/Lists/DMListViewConfigurationDlg.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <QComboBox>
#include <QLayout>
#include <QLineEdit>

namespace {

constexpr int levelList = 5614;
constexpr int titleEdit = 5667;

} // namespace

DMListViewConfigurationDlg::DMListViewConfigurationDlg(int level, std::string title, QWidget* parent)
    : Dialog("Configure List-View", parent), level(level), title(std::move(title)) {
    constexpr int longestTitle = 100;
    constexpr unsigned levelText = 7015, headerText = 7017;
    auto* const levels = New<QComboBox>(levelList);
    auto* const edit = New<QLineEdit>(titleEdit);
    edit->setMaxLength(longestTitle);
    SetContent(Column({Group(platform::LoadString(levelText), levels), Group(platform::LoadString(headerText), edit)}));

    std::vector<std::pair<std::string, int>> entries;
    for (const auto& [number, name] : DMPACSMetaModel::GetInstance().GetLevelNames())
        entries.insert(entries.begin(), {name, number}); // patients first
    FillCombo(levelList, entries, level);
    Bind(titleEdit, this->title);
    connect(levels, &QComboBox::textActivated, edit, [edit](const QString& name) {
        if (!edit->isModified()) // else it is the user's own
            edit->setText(name);
    });
}

void DMListViewConfigurationDlg::OnOK() {
    level = GetChosen(levelList).value_or(level);
    Dialog::OnOK();
}
