#include "LumedraDataModel/FindPACSProfiles.h"
#include "LumedraDataModel/QueryPACSProfile.h"
#include "LumedraDataModel/Settings/DMPACSProfile.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/DockingBars/DMSizableControlBar.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "LumedraGUI/Resources/StoredRecords.h"
#include "LumedraInfrastructure/DMEasyPersist.h"
#include "LumedraInfrastructure/DMException.h"
#include "Platform/CommandActions.h"
#include "Platform/CommandTarget.h"
#include "Platform/Resources.h"
#include "Platform/StringTable.h"
#include "StudyDataModel/DMHangingProtocol.h"

#include <QApplication>
#include <QMenuBar>

// Menus that offer what the document has, and the keys of all commands.

namespace {

constexpr unsigned pacsProfilesText = 5245;
constexpr unsigned hangingProtocolText = 5166;
constexpr unsigned acceleratorsKey = 5276;
constexpr unsigned definesValue = 5147;

bool IsSameText(QString menuText, const std::string& caption) {
    return menuText.remove('&').compare(QString::fromStdString(caption), Qt::CaseInsensitive) == 0;
}

PACSProfiles FindProfiles(DMLumedraDoc& document, bool adHoc) {
    return FindPACSProfiles(document.GetPACSProfileManager(),
                            [&](const DMPACSProfile& profile) { return profile.IsAdHocQuery() == adHoc; });
}

std::vector<std::string> GetNames(const PACSProfiles& profiles) {
    std::vector<std::string> names;
    for (const DMPACSProfile* profile : profiles)
        names.push_back(profile->GetName());
    return names;
}

// The stored keys, and those of the program for commands that have none there. A key that the user has given to another
// command is lost to the program's.
platform::AcceleratorTable Merge(platform::AcceleratorTable stored) {
    constexpr BYTE combination = platform::FVIRTKEY | platform::FSHIFT | platform::FCONTROL | platform::FALT;
    const platform::AcceleratorTable custom = stored;
    for (platform::Accelerator standard : platform::LoadAccelerators()) {
        if (std::ranges::find(custom, standard.command, &platform::Accelerator::command) != custom.end())
            continue;
        const bool isTaken = std::ranges::any_of(custom, [&](const platform::Accelerator& other) {
            return other.key == standard.key && (other.flags & combination) == (standard.flags & combination);
        });
        if (isTaken)
            standard.flags = 0, standard.key = 0;
        stored.push_back(standard);
    }
    return stored;
}

} // namespace

QMenu* DMLumedraFrameWnd::FindMenuPopup(unsigned caption) const {
    const std::string text = platform::LoadString(caption);
    for (const QAction* const item : menuBar()->actions())
        if (IsSameText(item->text(), text))
            return item->menu();
    return nullptr;
}

QMenu& DMLumedraFrameWnd::GetSubMenu(unsigned caption, int position, const char* error) const {
    const QMenu* const popup = FindMenuPopup(caption);
    QMenu* const menu = popup ? popup->actions().value(position)->menu() : nullptr;
    if (!menu)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, error);
    return *menu;
}

void DMLumedraFrameWnd::FillMenu(QMenu& menu, unsigned firstCommand, const std::vector<std::string>& names,
                                 unsigned noneText) {
    constexpr std::size_t numberOfCommands = 102;
    menu.clear();
    for (std::size_t index = 0; index < std::min(names.size(), numberOfCommands); ++index) {
        QAction* const item = GetActions().Get(firstCommand + static_cast<unsigned>(index));
        item->setText(QString::fromStdString(names[index]).replace('&', "&&"));
        menu.addAction(item);
    }
    if (names.empty())
        menu.addAction(QString::fromStdString(platform::LoadString(noneText)))->setEnabled(false);
}

void DMLumedraFrameWnd::BuildPacsProfileMenu() {
    constexpr const char* error = "Invalid pointer to the PACS profile menu.\n";
    constexpr unsigned noProfilesText = 5235;
    constexpr unsigned noCustomQueriesText = 5229;
    DMLumedraDoc& doc = GetLumedraDocument();
    FillMenu(GetSubMenu(pacsProfilesText, 0, error), command::FirstPacsProfile, GetNames(FindProfiles(doc, false)),
             noProfilesText);
    FillMenu(GetSubMenu(pacsProfilesText, 1, error), command::FirstCustomQuery, GetNames(FindProfiles(doc, true)),
             noCustomQueriesText);
}

void DMLumedraFrameWnd::BuildHangingProtocolMenu() {
    constexpr unsigned noProtocolsText = 5216;
    std::vector<std::string> names;
    for (const DMHangingProtocol& protocol : GetLumedraDocument().FindMatchingHangingProtocols(false))
        names.push_back(protocol.GetName());
    FillMenu(GetSubMenu(hangingProtocolText, 0, "Invalid pointer to a Hanging Protocol.\n"),
             command::FirstHangingProtocol, names, noProtocolsText);
}

void DMLumedraFrameWnd::EnableProfileControls(bool isLocked) {
    if (!isLocked)
        platform::RunApplicationCommand(command::RebuildPacsProfileMenus);
    if (const QMenu* const popup = FindMenuPopup(pacsProfilesText))
        for (QAction* const item : popup->actions().first(std::min<qsizetype>(3, popup->actions().size())))
            item->setEnabled(!isLocked);
    pacsProfilesBar->setVisible(!isLocked);
}

void DMLumedraFrameWnd::OnSelectHangingProtocol(unsigned id) {
    SelectHangingProtocol(id - command::FirstHangingProtocol);
}

void DMLumedraFrameWnd::OnSelectHangingProtocolByKey(unsigned id) {
    SelectHangingProtocol(id - command::FirstHangingProtocolKey);
}

void DMLumedraFrameWnd::SelectHangingProtocol(std::size_t index) {
    DMLumedraDoc& doc = GetLumedraDocument();
    const auto& protocols = doc.FindMatchingHangingProtocols(false);
    if (index >= protocols.size())
        return;
    doc.SelectHangingProtocol(protocols[index]);
    doc.UpdateAllViews(nullptr, hint::HangingProtocolSelected);
    platform::RunApplicationCommand(command::ViewImages);
}

void DMLumedraFrameWnd::OnActivatePacsProfile(unsigned id) {
    DMLumedraDoc& doc = GetLumedraDocument();
    const PACSProfiles profiles = FindProfiles(doc, false);
    const std::size_t index = id - command::FirstPacsProfile;
    if (index >= profiles.size())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Resource id is out of range.\n");
    DMPACSProfile& profile = *profiles[index];
    if (!profile.GetArchiveLocation())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Archive location pointer is 0.\n");
    QueryPACSProfile(doc, profile);
}

// Keys

void DMLumedraFrameWnd::LoadAcceleratorTable() {
    std::string text;
    if (DMEasyPersist::ReadString(acceleratorsKey, definesValue, text, true)) {
        const auto stored = StoredRecords::Parse(text, 3);
        platform::AcceleratorTable table;
        for (const auto& record : stored.records)
            table.push_back({static_cast<BYTE>(record[1]), static_cast<WORD>(record[2]), record[0]});
        if (stored.count == table.size())
            GetLumedraDocument().SetDefaultAccelerator(Merge(table));
        else
            DMEasyPersist::DeleteValue(acceleratorsKey, definesValue);
    }
    if (GetLumedraDocument().GetDefaultAccelerator().empty())
        GetLumedraDocument().SetDefaultAccelerator(platform::LoadAccelerators());
    ApplyAcceleratorTable();
}

void DMLumedraFrameWnd::SaveAcceleratorTable() const {
    std::vector<std::vector<unsigned>> records;
    for (const platform::Accelerator& accelerator : GetLumedraDocument().GetDefaultAccelerator())
        records.push_back({accelerator.command, accelerator.flags, accelerator.key});
    DMEasyPersist::WriteString(acceleratorsKey, definesValue, StoredRecords::Format(records), true);
}

void DMLumedraFrameWnd::RebuildAcceleratorTable(platform::AcceleratorTable table) {
    GetLumedraDocument().SetDefaultAccelerator(std::move(table));
    SaveAcceleratorTable();
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (auto* const frame = qobject_cast<DMLumedraFrameWnd*>(window))
            frame->ApplyAcceleratorTable();
    GetLumedraDocument().UpdateAllViews(nullptr, hint::AcceleratorsChanged);
}

void DMLumedraFrameWnd::ApplyAcceleratorTable() {
    GetActions().SetAccelerators(GetLumedraDocument().GetDefaultAccelerator());
}
