#include "LumedraGUI/Frames/FrameMenus.h"

#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Queries/FindPACSProfiles.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/Searches/RunCustomQuery.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Texts/Resources.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"

#include <QMenuBar>

namespace {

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

} // namespace

const platform::CommandMap& FrameMenus::GetCommandMap() const {
    using Menus = FrameMenus;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {{command::FirstHangingProtocol, command::LastHangingProtocol}, &Menus::OnSelectHangingProtocol},
            {{command::FirstHangingProtocolKey, command::LastHangingProtocolKey}, &Menus::OnSelectHangingProtocolByKey},
            {{command::FirstPacsProfile, command::LastPacsProfile}, &Menus::OnActivatePacsProfile},
            {{command::FirstCustomQuery, command::LastCustomQuery}, &Menus::OnAskCustomQuery},
        });
    return map;
}

QMenu* FrameMenus::FindMenuPopup(unsigned caption) const {
    const std::string text = platform::LoadString(caption);
    for (const QAction* const item : frame.menuBar()->actions())
        if (IsSameText(item->text(), text))
            return item->menu();
    return nullptr;
}

QMenu& FrameMenus::GetSubMenu(unsigned caption, int position, const char* error) const {
    const QMenu* const popup = FindMenuPopup(caption);
    QMenu* const menu = popup ? popup->actions().value(position)->menu() : nullptr;
    if (!menu)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, error);
    return *menu;
}

void FrameMenus::FillMenu(QMenu& menu, unsigned firstCommand, const std::vector<std::string>& names,
                          unsigned noneText) {
    constexpr std::size_t numberOfCommands = 102;
    menu.clear();
    for (std::size_t index = 0; index < std::min(names.size(), numberOfCommands); ++index) {
        QAction* const item = frame.GetActions().Get(firstCommand + static_cast<unsigned>(index));
        item->setText(QString::fromStdString(names[index]).replace('&', "&&"));
        menu.addAction(item);
    }
    if (names.empty())
        menu.addAction(QString::fromStdString(platform::LoadString(noneText)))->setEnabled(false);
}

void FrameMenus::BuildPacsProfileMenu() {
    constexpr const char* error = "Invalid pointer to the PACS profile menu.\n";
    DMLumedraDoc& doc = frame.GetLumedraDocument();
    FillMenu(GetSubMenu(text::PacsProfilesMenu, 0, error), command::FirstPacsProfile,
             GetNames(FindProfiles(doc, false)), text::NoPacsProfiles);
    FillMenu(GetSubMenu(text::PacsProfilesMenu, 1, error), command::FirstCustomQuery, GetNames(FindProfiles(doc, true)),
             text::NoCustomQueries);
}

void FrameMenus::BuildHangingProtocolMenu() {
    std::vector<std::string> names;
    for (const DMHangingProtocol& protocol :
         frame.GetLumedraDocument().GetHanging().FindMatchingHangingProtocols(false))
        names.push_back(protocol.GetName());
    FillMenu(GetSubMenu(text::HangingProtocolMenu, 0, "Invalid pointer to a Hanging Protocol.\n"),
             command::FirstHangingProtocol, names, text::NoHangingProtocols);
}

void FrameMenus::EnablePacsProfileMenu(bool enable) {
    if (const QMenu* const popup = FindMenuPopup(text::PacsProfilesMenu))
        for (QAction* const item : popup->actions().first(std::min<qsizetype>(3, popup->actions().size())))
            item->setEnabled(enable);
}

void FrameMenus::OnSelectHangingProtocol(unsigned id) {
    SelectHangingProtocol(id - command::FirstHangingProtocol);
}

void FrameMenus::OnSelectHangingProtocolByKey(unsigned id) {
    SelectHangingProtocol(id - command::FirstHangingProtocolKey);
}

void FrameMenus::SelectHangingProtocol(std::size_t index) {
    DMLumedraDoc& doc = frame.GetLumedraDocument();
    const auto& protocols = doc.GetHanging().FindMatchingHangingProtocols(false);
    if (index >= protocols.size())
        return;
    doc.GetHangingProtocolManager().SelectHangingProtocol(protocols[index].GetName());
    doc.UpdateAllViews(nullptr, hint::HangingProtocolSelected);
    platform::RunApplicationCommand(command::ViewImages);
}

void FrameMenus::OnActivatePacsProfile(unsigned id) {
    DMLumedraDoc& doc = frame.GetLumedraDocument();
    const PACSProfiles profiles = FindProfiles(doc, false);
    const std::size_t index = id - command::FirstPacsProfile;
    if (index >= profiles.size())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Resource id is out of range.\n");
    QueryPACSProfile(doc, *profiles[index]);
}

void FrameMenus::OnAskCustomQuery(unsigned id) {
    DMLumedraDoc& doc = frame.GetLumedraDocument();
    const PACSProfiles profiles = FindProfiles(doc, true);
    const std::size_t index = id - command::FirstCustomQuery;
    if (index < profiles.size())
        RunCustomQuery(doc, *profiles[index], &frame);
}
