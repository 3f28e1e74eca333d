#include "ImageViewer/Commands/MovieCommands.h"

#include "ImageViewer/Commands/MovieRate.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/ViewHints.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

#include <QScopedValueRollback>

MovieCommands::MovieCommands(DMFrameView& view) : ViewportCommands(view), timer(std::make_unique<QTimer>()) {
    timer->setSingleShot(true);
    timer->callOnTimeout(platform::Guarded([this] { ShowNextFrame(); }));
}

MovieCommands::~MovieCommands() {
    MovieRate::Get().Save();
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
    sinceFrame.start();
    MovieRate::Get().Follow(view.GetState().GetFrame());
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
    if (!isPlaying || timer->isActive())
        return;
    const qint64 spent = sinceFrame.elapsed(); // on drawing it
    timer->start(static_cast<int>(std::max<qint64>(MovieRate::Get().GetDelay() - spent, 0)));
}

void MovieCommands::ShowNextFrame() {
    const DMNavigatableFrameList& frames = view.GetFrameList();
    const QScopedValueRollback turning(isTurning, true);
    sinceFrame.start();
    view.GoToPlaceOf(frames.IsAtLast() ? 0 : frames.GetCurrentIndex() + 1);
}

void MovieCommands::OnFrameChanged() {
    if (isPlaying && !isTurning)
        OnStop();
}

void MovieCommands::OnUpdate(int hint, platform::Payload*) {
    if (hint == hint::ImagesReady && view.GetState().IsAnimated() && HasMovie())
        OnStart();
}

void MovieCommands::OnPress() {
    if (isPlaying)
        OnStop();
}
