#include "ImageViewer/Commands/NavigationCommands.h"

#include "ImageViewer/Views/DMFrameView.h"

const platform::CommandMap& NavigationCommands::GetCommandMap() const {
    using Commands = NavigationCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::NextImage, &Commands::OnNavigate, &Commands::OnUpdateNavigate},
            {command::FirstImage, &Commands::OnNavigate, &Commands::OnUpdateNavigate},
            {command::PreviousImage, &Commands::OnNavigate, &Commands::OnUpdateNavigate},
            {command::LastImage, &Commands::OnNavigate, &Commands::OnUpdateNavigate},
        });
    return map;
}

void NavigationCommands::OnNavigate(unsigned id) {
    DMNavigatableFrameList& frames = view.GetFrameList();
    view.MarkNavigated();
    const bool hasMoved = id == command::NextImage       ? frames.GoToNext()
                          : id == command::PreviousImage ? frames.GoToPrevious()
                          : id == command::FirstImage    ? frames.GoToFirst()
                                                         : frames.GoToLast();
    if (hasMoved)
        view.ShowFrame();
}

void NavigationCommands::OnUpdateNavigate(platform::CommandState& state) {
    state.enabled = view.GetCurrentFrame() != nullptr;
}
