#include "ImageViewer/Commands/LinkageCommands.h"

#include "ImageViewer/Tools/ViewingToolSettings.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/ViewHints.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

const platform::CommandMap& LinkageCommands::GetCommandMap() const {
    using Commands = LinkageCommands;
    static const platform::CommandMap map(CommandTarget::GetCommandMap(),
                                          {
                                              {command::LinkViewports, &Commands::OnLink, &Commands::OnUpdateLink},
                                              {command::PairedMode, &Commands::OnPair, &Commands::OnUpdatePair},
                                          });
    return map;
}

void LinkageCommands::OnLink() {
    LinkViewports(!AreViewportsLinked());
    view.GetLumedraDocument().UpdateAllViews(nullptr,
                                             AreViewportsLinked() ? hint::LinkageSwitchedOn : hint::LinkageSwitchedOff);
}

void LinkageCommands::OnUpdateLink(platform::CommandState& state) {
    state.enabled = view.GetFrameList().HasFrames();
    state.checked = AreViewportsLinked();
}

void LinkageCommands::OnPair() {
    ViewingToolSettings settings = GetViewingToolSettings();
    settings.isPairedMode = !settings.isPairedMode;
    ChangeViewingToolSettings(settings);
}

void LinkageCommands::OnUpdatePair(platform::CommandState& state) {
    state.enabled = view.GetFrameList().HasFrames() && GetViewingToolSettings().isPairedModeEnabled;
    state.checked = GetViewingToolSettings().isPairedMode;
}
