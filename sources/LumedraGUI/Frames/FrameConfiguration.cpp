#include "LumedraGUI/Frames/FrameConfiguration.h"

#include "LumedraDataModel/DMSearchFilterList.h"
#include "LumedraGUI/Dialogs/DMSearchFilterEditDialog.h"
#include "LumedraGUI/Dialogs/EditList.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "Platform/StringTable.h"
#include "Platform/TextIds.h"

const platform::CommandMap& FrameConfiguration::GetCommandMap() const {
    using Configuration = FrameConfiguration;
    static const platform::CommandMap map(CommandTarget::GetCommandMap(),
                                          {
                                              {command::EditSearchFilters, &Configuration::OnSearchFilters},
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
