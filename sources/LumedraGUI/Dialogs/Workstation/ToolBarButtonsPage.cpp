#include "LumedraGUI/Dialogs/Workstation/ToolBarButtonsPage.h"

#include "LumedraGUI/Controls/CommandList.h"
#include "LumedraGUI/Resources/CommandNames.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Drawing/Picture.h"

#include <QComboBox>
#include <QLabel>
#include <QPushButton>

namespace {

constexpr int toolBarCombo = 5607, commandList = 5706, selectionList = 5710, addButton = 5510, upButton = 5513,
              downButton = 5511, removeButton = 5512, descriptionLabel = 5913;

bool HasCommand(const DMFixedToolBar::Buttons& buttons, unsigned command) {
    return std::ranges::find(buttons, command, &DMCmdCombiEx::command) != buttons.end();
}

} // namespace

ToolBarButtonsPage::ToolBarButtonsPage(QWidget& place, const ToolBars& toolBars) : ChildForm(place) {
    std::vector<std::pair<std::string, int>> captions;
    for (const auto& [bitmap, toolBar] : toolBars) {
        captions.emplace_back(toolBar->windowTitle().toStdString(), static_cast<int>(bars.size()));
        bars.push_back({bitmap, toolBar, {}});
        std::ranges::copy_if(toolBar->GetButtons(), std::back_inserter(bars.back().shown),
                             [](const DMCmdCombiEx& button) { return !button.hidden; });
    }
    auto* const toolBarChoice = New<QComboBox>(toolBarCombo);
    commands = New<CommandList>(commandList);
    const struct {
        int id;
        const char* text;
        unsigned picture;
    } arrows[] = {{addButton, "&Add", 5093},
                  {removeButton, "&Remove", 5089},
                  {upButton, "Move &up", 5095},
                  {downButton, "Move do&wn", 5085}};
    for (const auto& [id, text, picture] : arrows)
        New<QPushButton>(id, text)->setIcon(platform::Picture(picture).GetIcon());
    selection = New<CommandList>(selectionList);
    auto* const description = New<QLabel>(descriptionLabel);
    description->setWordWrap(true);
    SetContent(Column({toolBarChoice,
                       Row({Column({"&Commands:", commands}),
                            Column({platform::Stretch(), Control(addButton), Control(removeButton), Control(upButton),
                                    Control(downButton), platform::Stretch()}),
                            Column({"&Selection:", selection})}),
                       "Description:", description}));
    description->setMinimumHeight(2 * description->fontMetrics().lineSpacing());

    FillCombo(toolBarCombo, captions, 0);
    connect(toolBarChoice, &QComboBox::activated, this, platform::Guarded([this] { ShowBar(); }));
    for (CommandList* const list : {commands, selection})
        connect(list, &QListWidget::currentRowChanged, this, platform::Guarded([this, list] {
                    ShowDescription(*list);
                    EnableButtons();
                }));
    connect(commands, &QListWidget::itemDoubleClicked, this, platform::Guarded([this] { Add(); }));
    connect(selection, &QListWidget::itemDoubleClicked, this, platform::Guarded([this] { Remove(); }));
    OnClick(addButton, [this] { Add(); });
    OnClick(removeButton, [this] { Remove(); });
    OnClick(upButton, [this] { Move(-1); });
    OnClick(downButton, [this] { Move(1); });
    if (!bars.empty())
        ShowBar();
}

ToolBarButtonsPage::EditedBar& ToolBarButtonsPage::GetBar() {
    return bars.at(static_cast<std::size_t>(GetChosen(toolBarCombo).value()));
}

void ToolBarButtonsPage::ShowBar() {
    FillSelection(0);
    FillCommands(0);
}

void ToolBarButtonsPage::FillSelection(int row) {
    selection->clear();
    for (const DMCmdCombiEx& button : GetBar().shown)
        selection->AddCommand(button.command);
    selection->setCurrentRow(std::min(row, selection->count() - 1));
    EnableButtons();
}

// The separator can always be added once more.
void ToolBarButtonsPage::FillCommands(int row) {
    commands->clear();
    for (const DMCmdCombiEx& button : GetBar().toolBar->GetButtons())
        if (button.command != 0 && !HasCommand(GetBar().shown, button.command))
            commands->AddCommand(button.command);
    commands->AddCommand(0);
    commands->sortItems();
    commands->setCurrentRow(std::min(row, commands->count() - 1));
}

void ToolBarButtonsPage::ShowDescription(const CommandList& list) {
    if (list.currentItem())
        platform::SetControlText(*Control(descriptionLabel), GetCommandPrompt(list.GetSelectedCommand()));
}

void ToolBarButtonsPage::EnableButtons() {
    const int row = selection->currentRow();
    Enable({addButton}, commands->currentRow() >= 0);
    Enable({removeButton}, row >= 0);
    Enable({upButton}, row > 0);
    Enable({downButton}, row >= 0 && row + 1 < selection->count());
}

void ToolBarButtonsPage::Add() {
    EditedBar& bar = GetBar();
    const unsigned command = commands->GetSelectedCommand();
    const auto& all = bar.toolBar->GetButtons();
    DMCmdCombiEx button{.command = command, .style = DMCmdCombiEx::separatorStyle};
    if (command != 0)
        button = *std::ranges::find(all, command, &DMCmdCombiEx::command);
    button.hidden = false;
    bar.shown.push_back(button);
    bar.isChanged = true;
    FillCommands(commands->currentRow());
    FillSelection(selection->count());
}

void ToolBarButtonsPage::Remove() {
    EditedBar& bar = GetBar();
    const int row = selection->currentRow();
    if (row < 0)
        return;
    bar.shown.erase(bar.shown.begin() + row);
    bar.isChanged = true;
    FillCommands(commands->currentRow());
    FillSelection(row);
}

void ToolBarButtonsPage::Move(int step) {
    EditedBar& bar = GetBar();
    const int row = selection->currentRow();
    std::swap(bar.shown.at(static_cast<std::size_t>(row)), bar.shown.at(static_cast<std::size_t>(row + step)));
    bar.isChanged = true;
    FillSelection(row + step);
}

ToolBarButtonsPage::ButtonMap ToolBarButtonsPage::BuildToolBarButtonMap() const {
    ButtonMap changed;
    for (const EditedBar& bar : bars) {
        if (!bar.isChanged)
            continue;
        DMFixedToolBar::Buttons& buttons = changed[bar.bitmap] = bar.shown;
        for (DMCmdCombiEx button : bar.toolBar->GetButtons()) {
            button.hidden = true;
            if (button.command != 0 && !HasCommand(bar.shown, button.command))
                buttons.push_back(button);
        }
    }
    return changed;
}
