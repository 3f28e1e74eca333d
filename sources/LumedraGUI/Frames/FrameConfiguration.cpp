#include "LumedraGUI/Frames/FrameConfiguration.h"

#include "LumedraDataModel/DMSearchFilterList.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/DMHPManagerEditDialog.h"
#include "LumedraGUI/Dialogs/DMSearchFilterEditDialog.h"
#include "LumedraGUI/Dialogs/EditList.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "Platform/StringTable.h"
#include "Platform/TextIds.h"
#include "Platform/WaitCursor.h"
#include "StudyDataModel/DMHangingProtocolManager.h"

const platform::CommandMap& FrameConfiguration::GetCommandMap() const {
    using Configuration = FrameConfiguration;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::EditHangingProtocols, &Configuration::OnHangingProtocols},
            {command::EditSearchFilters, &Configuration::OnSearchFilters},
            {command::EditCurrentHangingProtocol, &Configuration::OnCurrentHangingProtocol},
        });
    return map;
}

void FrameConfiguration::OnSearchFilters() {
    DMSearchFilterList& filters = frame.GetLumedraDocument().GetSearchFilters();
    const auto edit = [&](const DMSearchFilter& filter) {
        auto otherNames = filters.GetNames();
        std::erase(otherNames, filter.GetName());
        DMSearchFilterEditDialog dialog(filter, std::move(otherNames), &frame);
        if (dialog.DoModal() == platform::IDOK)
            filters.UpdateSearchFilter(filter, dialog.GetSearchFilter());
    };
    EditList({.caption = platform::LoadString(text::SearchFilters),
              .getNames = [&] { return filters.GetNames(); },
              .getDescriptions = [&] { return filters.DescribeSearchFilters(); },
              .remove = [&](const std::string& name) { filters.DeleteSearchFilter(name); },
              .create = [&] { edit(DMSearchFilter()); },
              .edit = [&](const std::string& name) { edit(*filters.FindSearchFilter(name)); }},
             &frame);
}

void FrameConfiguration::OnHangingProtocols() {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    DMHPManagerEditDialog dialog(document, &frame);
    if (dialog.DoModal() != platform::IDOK)
        return;
    const platform::WaitCursor wait;
    DMHangingProtocolManager& protocols = document.GetHangingProtocolManager();
    const std::string selected = document.GetSelectedHangingProtocol()->GetName();
    protocols = dialog.GetHangingProtocolManager();
    protocols.SelectHangingProtocol(0);
    document.SaveHangingProtocols();

    const auto& matching = document.FindMatchingHangingProtocols(true);
    const auto same = std::ranges::find_if(matching, [&](const auto& protocol) { return protocol.HasName(selected); });
    if (same != matching.end())
        document.SelectHangingProtocol(*same);
    else
        document.SelectMatchingHangingProtocol();
    document.UpdateAllViews(nullptr, hint::HangingProtocolsChanged);
}

void FrameConfiguration::OnCurrentHangingProtocol() {
    const DMHangingProtocolManager& protocols = frame.GetLumedraDocument().GetHangingProtocolManager();
    EditHangingProtocol(static_cast<std::size_t>(protocols.mSelectedHangingProtocolIndex));
}

void FrameConfiguration::EditHangingProtocol(std::size_t index) {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    if (!::EditHangingProtocol(document, document.GetHangingProtocolManager(), index, &frame))
        return;
    const platform::WaitCursor wait;
    document.SaveHangingProtocols();
    document.UpdateAllViews(nullptr, hint::HangingProtocolsChanged);
}
