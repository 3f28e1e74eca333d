#include "LumedraGUI/Dialogs/HangingProtocols/DMHPManagerEditDialog.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHangingProtocolEditDialog.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/WaitCursor.h"

#include <QListWidget>
#include <QPushButton>
#include <QSignalBlocker>

namespace {

constexpr int newButton = 5734, editButton = 5695, copyButton = 5627, deleteButton = 5632, upButton = 5733,
              downButton = 5732;

std::vector<std::string> GetNames(const DMHangingProtocolManager& protocols) {
    std::vector<std::string> names;
    for (const auto& protocol : protocols.GetHangingProtocols())
        names.push_back(protocol->GetName());
    return names;
}

} // namespace

DMHPManagerEditDialog::DMHPManagerEditDialog(DMLumedraDoc& document, QWidget* parent)
    : Dialog("Hanging Protocol Manager Edit", parent),
      document(document),
      protocols(document.GetHangingProtocolManager()),
      list(New<QListWidget>(5698)) {
    QLayout* const buttons = Column({New<QPushButton>(newButton, "&New"), New<QPushButton>(editButton, "&Edit"),
                                     New<QPushButton>(copyButton, "C&opy"), New<QPushButton>(deleteButton, "&Delete"),
                                     New<QPushButton>(upButton, "Move &up"), New<QPushButton>(downButton, "Move do&wn"),
                                     platform::Stretch()});
    Control<QPushButton>(upButton)->setIcon(platform::Picture(5003).GetIcon());
    Control<QPushButton>(downButton)->setIcon(platform::Picture(5002).GetIcon());
    for (const int button : {upButton, downButton})
        Control<QPushButton>(button)->setAutoRepeat(true); // it is a long way up from the end
    const char* const order = "A study is opened with the first one that is meant for it.";
    SetContent(Group("Listed objects:", Column({Row({list, buttons}), order})));

    constexpr int shownProtocols = 25;
    list->setMinimumHeight(shownProtocols * list->fontMetrics().lineSpacing());
    list->setWordWrap(true);
    connect(list, &QListWidget::currentRowChanged, this, platform::Guarded([this] { EnableButtons(); }));
    connect(list, &QListWidget::itemDoubleClicked, this, platform::Guarded([this] { EditProtocol(); }));
    OnClick(newButton, [this] { Add(DMHangingProtocol({DMHangingProtocolMonitor(true, 1, 1, true)}, {})); });
    OnClick(editButton, [this] { EditProtocol(); });
    OnClick(copyButton, [this] { CopyProtocol(); });
    OnClick(deleteButton, [this] { DeleteProtocol(); });
    OnClick(upButton, [this] { MoveProtocol(-1); });
    OnClick(downButton, [this] { MoveProtocol(1); });
    FillList(static_cast<std::size_t>(protocols.mSelectedHangingProtocolIndex));
}

void DMHPManagerEditDialog::FillList(std::size_t selected) {
    const QSignalBlocker blocker(list); // which would disable a button that is held, and so end its repetition
    list->clear();
    for (const std::string& name : GetNames(protocols))
        list->addItem(QString::fromStdString(name));
    list->setCurrentRow(static_cast<int>(std::min(selected, protocols.GetCount() - 1)));
    EnableButtons();
}

std::size_t DMHPManagerEditDialog::GetSelected() const {
    return static_cast<std::size_t>(list->currentRow());
}

void DMHPManagerEditDialog::EnableButtons() {
    const int row = list->currentRow();
    Enable({editButton, copyButton, deleteButton}, row >= 0);
    for (const auto& [button, isPossible] :
         {std::pair(upButton, row > 0), std::pair(downButton, row >= 0 && row + 1 < list->count())}) {
        if (!isPossible && Control(button)->hasFocus())
            list->setFocus(); // else Enter would press the next button
        Enable({button}, isPossible);
    }
}

void DMHPManagerEditDialog::Add(const DMHangingProtocol& protocol) {
    DMHangingProtocolEditDialog dialog(document, protocol, GetNames(protocols), this);
    if (dialog.DoModal() != platform::IDOK)
        return;
    protocols.AddHangingProtocol(dialog.GetHangingProtocol());
    FillList(protocols.GetCount() - 1);
}

void DMHPManagerEditDialog::EditProtocol() {
    if (EditHangingProtocol(document, protocols, GetSelected(), this))
        FillList(GetSelected());
}

void DMHPManagerEditDialog::CopyProtocol() {
    DMHangingProtocol copy = *protocols.GetHangingProtocol(GetSelected());
    copy.SetName(platform::LoadString(text::CopyOf) + copy.GetName());
    Add(copy);
}

void DMHPManagerEditDialog::DeleteProtocol() {
    const std::size_t selected = GetSelected();
    protocols.RemoveHangingProtocol(selected);
    FillList(selected);
}

void DMHPManagerEditDialog::MoveProtocol(int step) {
    const std::size_t target = GetSelected() + static_cast<std::size_t>(step);
    protocols.SwapHangingProtocols(GetSelected(), target);
    FillList(target);
}

void DMHPManagerEditDialog::OnOK() {
    if (protocols.GetCount() == 0)
        return (void)Refuse(newButton, "Without any hanging protocol no images could be shown.");
    EndDialog(platform::IDOK);
}

bool EditHangingProtocol(DMLumedraDoc& document, DMHangingProtocolManager& protocols, std::size_t index,
                         QWidget* parent) {
    const DMHangingProtocol& protocol = *protocols.GetHangingProtocol(index);
    auto otherNames = GetNames(protocols);
    std::erase(otherNames, protocol.GetName());
    DMHangingProtocolEditDialog dialog(document, protocol, std::move(otherNames), parent);
    if (dialog.DoModal() != platform::IDOK)
        return false;
    protocols.ReplaceHangingProtocol(index, dialog.GetHangingProtocol());
    return true;
}

void EditHangingProtocol(DMLumedraDoc& document, std::size_t index, QWidget* parent) {
    if (!EditHangingProtocol(document, document.GetHangingProtocolManager(), index, parent))
        return;
    const platform::WaitCursor wait;
    document.GetSettings().SaveHangingProtocols();
    document.UpdateAllViews(nullptr, hint::HangingProtocolsChanged);
}
