#include "ImageViewer/Commands/NavigationCommands.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

const platform::CommandMap& NavigationCommands::GetCommandMap() const {
    using Commands = NavigationCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::NextImage, &Commands::OnStep, &Commands::OnUpdateNavigate},
            {command::PreviousImage, &Commands::OnStep, &Commands::OnUpdateNavigate},
            {command::FirstImage, &Commands::OnJump, &Commands::OnUpdateNavigate},
            {command::LastImage, &Commands::OnJump, &Commands::OnUpdateNavigate},
            {command::NextSeries, &Commands::OnChangeSeries, &Commands::OnUpdateChangeSeries},
            {command::PreviousSeries, &Commands::OnChangeSeries, &Commands::OnUpdateChangeSeries},
        });
    return map;
}

void NavigationCommands::OnStep(unsigned id) {
    view.GetNavigator().StepBy(id == command::NextImage ? 1 : -1);
}

void NavigationCommands::OnJump(unsigned id) {
    FrameNavigator& navigator = view.GetNavigator();
    navigator.ActivateFrame(id == command::FirstImage ? 0 : navigator.GetFrameList().GetFrameCount() - 1);
}

void NavigationCommands::OnUpdateNavigate(platform::CommandState& state) {
    state.enabled = view.GetNavigator().GetFrameList().HasFrames();
}

void NavigationCommands::OnChangeSeries(unsigned id) {
    view.GetNavigator().StepBySeries(id == command::NextSeries ? 1 : -1);
}

void NavigationCommands::OnUpdateChangeSeries(platform::CommandState& state) {
    state.enabled = view.GetNavigator().HasOtherSeries();
}
