#include "LumedraGUI/DockingBars/DMHangingProtocolsOutlookBarView.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHPManagerEditDialog.h"
#include "LumedraGUI/Resources/KeyText.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/FrameWindow.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"

#include <algorithm>

namespace {

constexpr int folder = 0; // the only one

// " (NUM0)" for the protocols that have a key.
std::string GetKeySuffix(const platform::AcceleratorTable& accelerators, std::size_t place) {
    const unsigned id = command::FirstHangingProtocolKey + static_cast<unsigned>(place);
    if (id > command::LastHangingProtocolKey)
        return {};
    const auto found = std::find_if(accelerators.rbegin(), accelerators.rend(),
                                    [&](const auto& accelerator) { return accelerator.command == id; });
    return found == accelerators.rend() ? "" : " (" + GetKeyText(*found) + ")";
}

} // namespace

DMHangingProtocolsOutlookBarView::DMHangingProtocolsOutlookBarView(const platform::CreateContext& context,
                                                                   QWidget* parent)
    : DMOutlookBarView(context, parent) {
    bar.onItemClicked = [this](int item) { ActivateClickedProtocol(item); };
    bar.onEditItem = [this](int item) { EditProtocol(item); };
}

void DMHangingProtocolsOutlookBarView::OnUpdate(View*, int hint, platform::Payload*) {
    if (!GetLumedraDocument().GetQueries().IsIdle()) { // a query's answer will tell which match
        if (hint == hint::HangingProtocolsChanged) {
            ShowNoProtocols();
            platform::RunApplicationCommand(command::RebuildHangingProtocolMenus);
        }
        return;
    }
    switch (hint) {
    case hint::DocumentReady:
    case hint::WorkListConfigured:
    case hint::SelectionChanged:
        ShowHangingProtocols(true);
        break;
    case hint::ElementsLoaded: // for new studies the document has selected one; a comment on old ones changes none
    case hint::AcceleratorsChanged:
    case hint::HangingProtocolsChanged:
    case hint::ViewersShown:
        ShowHangingProtocols(false);
        break;
    case hint::HangingProtocolSelected:
        SelectCurrentProtocol();
        break;
    case 0:
    case hint::WorkListEmptied:
        ShowNoProtocols();
        break;
    }
}

void DMHangingProtocolsOutlookBarView::ShowNoProtocols() {
    bar.RemoveAllFolders();
    names.clear();
    bar.AddFolder(platform::LoadString(text::MatchedHangingProtocols));
    bar.OpenFolder(folder);
}

void DMHangingProtocolsOutlookBarView::ShowHangingProtocols(bool selectNew) {
    constexpr unsigned largeImages = 5006;
    ShowNoProtocols();
    DMLumedraDoc& document = GetLumedraDocument();
    const QIcon icon = platform::Picture(largeImages, 1).GetIcon();
    const std::vector<DMHangingProtocol>& protocols = document.GetHanging().FindMatchingHangingProtocols(true);
    for (const DMHangingProtocol& protocol : protocols) {
        const std::string key = GetKeySuffix(document.GetDefaultAccelerator(), names.size());
        bar.AddItem(folder, protocol.GetName() + key, icon);
        names.push_back(protocol.GetName());
    }
    if (selectNew)
        document.GetHanging().SelectMatchingHangingProtocol();
    platform::RunApplicationCommand(command::RebuildHangingProtocolMenus);
    SelectCurrentProtocol();
}

void DMHangingProtocolsOutlookBarView::SelectCurrentProtocol() {
    const DMHangingProtocol* selected = GetLumedraDocument().GetHangingProtocolManager().GetSelectedHangingProtocol();
    const auto found = selected ? std::ranges::find(names, selected->GetName()) : names.end();
    bar.HighlightItem(folder, found == names.end() ? OutlookBar::none : static_cast<int>(found - names.begin()));
}

void DMHangingProtocolsOutlookBarView::ActivateClickedProtocol(int item) {
    DMLumedraDoc& document = GetLumedraDocument();
    document.GetHangingProtocolManager().SelectHangingProtocol(names.at(static_cast<std::size_t>(item)));
    SelectCurrentProtocol();
    document.UpdateAllViews(this, hint::HangingProtocolSelected);
    platform::RunApplicationCommand(command::ViewImages);
}

void DMHangingProtocolsOutlookBarView::EditProtocol(int item) {
    DMLumedraDoc& document = GetLumedraDocument();
    const std::size_t index =
        document.GetHangingProtocolManager().GetHangingProtocolIndex(names.at(static_cast<std::size_t>(item)));
    EditHangingProtocol(document, index, platform::GetWindowInUse());
}
