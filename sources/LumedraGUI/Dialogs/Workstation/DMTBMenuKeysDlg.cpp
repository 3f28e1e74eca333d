#include "LumedraGUI/Dialogs/Workstation/DMTBMenuKeysDlg.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QListWidget>

namespace {

constexpr int pageList = 5715, pageGroup = 5916;

} // namespace

DMTBMenuKeysDlg::DMTBMenuKeysDlg(const ToolBarButtonsPage::ToolBars& toolBars,
                                 const platform::AcceleratorTable& accelerators, QWidget* parent)
    : Dialog("Customize Toolbar and Accelerator Keys", parent) {
    auto* const pages = New<QListWidget>(pageList);
    new QListWidgetItem(platform::Picture(5088).GetIcon(), "Keys", pages);
    new QListWidgetItem(platform::Picture(5094).GetIcon(), "Toolbar", pages);
    constexpr int iconSize = 32;
    pages->setIconSize({iconSize, iconSize});
    pages->setFixedWidth(pages->sizeHintForColumn(0) + 2 * iconSize);

    auto* const place = new QWidget(this);
    keysPage = new ShortcutKeysPage(*place, accelerators);
    toolBarPage = new ToolBarButtonsPage(*place, toolBars);
    SetContent(Row({Column({"C&ustomize:", pages}), Group(pageGroup, platform::LoadString(text::Customize), place)}));
    connect(pages, &QListWidget::currentRowChanged, this, platform::Guarded([this](int page) { ShowPage(page); }));
    pages->setCurrentRow(0);
}

void DMTBMenuKeysDlg::ShowPage(int page) {
    const bool isOfKeys = page == 0;
    platform::SetControlText(*Control(pageGroup),
                             platform::LoadString(isOfKeys ? text::AcceleratorKeys : text::ToolBar));
    keysPage->setVisible(isOfKeys);
    toolBarPage->setVisible(!isOfKeys);
}
