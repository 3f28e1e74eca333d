#include "ImageViewer/Commands/MovieCommands.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/ViewHints.h"
#include "Platform/HandlerGuard.h"
#include "StudyDataModel/DMFrameViewSetting.h"

#include <QScopedValueRollback>

namespace {

std::optional<DWORD> chosenDelay; // not saved yet

void SaveDelay() {
    if (!chosenDelay)
        return;
    DMFrameViewSetting setting = DMFrameViewSetting::Read();
    setting.movieFrameDelay = *std::exchange(chosenDelay, {});
    setting.Write(); // a failure is logged
}

} // namespace

DWORD GetMovieFrameDelay() {
    return std::clamp(chosenDelay.value_or(DMFrameViewSetting::GetCurrent().movieFrameDelay), shortestMovieFrameDelay,
                      longestMovieFrameDelay);
}

void SetMovieFrameDelay(DWORD milliseconds) {
    chosenDelay = milliseconds;
}

MovieCommands::MovieCommands(DMFrameView& view) : ViewportCommands(view), timer(std::make_unique<QTimer>()) {
    timer->setSingleShot(true);
    timer->callOnTimeout(platform::Guarded([this] { ShowNextFrame(); }));
}

MovieCommands::~MovieCommands() {
    SaveDelay();
}

const platform::CommandMap& MovieCommands::GetCommandMap() const {
    using Commands = MovieCommands;
    static const platform::CommandMap map(CommandTarget::GetCommandMap(),
                                          {
                                              {command::StartMovie, &Commands::OnStart, &Commands::OnUpdateStart},
                                              {command::StopMovie, &Commands::OnStop, &Commands::OnUpdateStop},
                                          });
    return map;
}

bool MovieCommands::HasMovie() const {
    return view.GetFrameList().GetFrameCount() > 1;
}

void MovieCommands::OnStart() {
    isPlaying = true;
    view.GetState().SetAnimationMode(true);
    view.update();
}

void MovieCommands::OnUpdateStart(platform::CommandState& state) {
    state.enabled = HasMovie() && !isPlaying;
}

void MovieCommands::OnStop() {
    isPlaying = false;
    view.GetState().SetAnimationMode(false);
    timer->stop();
}

void MovieCommands::OnUpdateStop(platform::CommandState& state) {
    state.enabled = isPlaying;
}

void MovieCommands::Paint(QPainter&) const {
    if (isPlaying && !timer->isActive())
        timer->start(static_cast<int>(GetMovieFrameDelay()));
}

void MovieCommands::ShowNextFrame() {
    DMNavigatableFrameList& frames = view.GetFrameList();
    const QScopedValueRollback turning(isTurning, true);
    if (frames.GoToNext() || frames.GoToFirst())
        view.ShowFrame();
}

void MovieCommands::OnFrameChanged() {
    if (isPlaying && !isTurning)
        OnStop();
}

void MovieCommands::OnUpdate(int hint, platform::Payload*) {
    if (hint == hint::ImagesReady && view.GetState().IsAnimated() && HasMovie())
        OnStart();
}

std::unique_ptr<MouseTool> MovieCommands::TakeMouse(Qt::MouseButton, POINT, Qt::KeyboardModifiers) {
    if (isPlaying)
        OnStop();
    return nullptr;
}
