#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

#include <QElapsedTimer>
#include <QTimer>

// Plays the frames of a viewport as a movie, over and over again, until the user goes elsewhere in it. The next frame
// is due when the present one has been painted, so that nothing piles up on a slow machine.
class MovieCommands : public ViewportCommands {
public:
    explicit MovieCommands(DMFrameView& view);
    ~MovieCommands() override;

    void OnFrameChanged() override;
    void OnUpdate(int hint, platform::Payload* payload) override;
    void OnPress() override;
    void Paint(QPainter& painter) const override;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnStart();
    void OnUpdateStart(platform::CommandState& state);
    void OnStop();
    void OnUpdateStop(platform::CommandState& state);

    bool HasMovie() const;
    void ShowNextFrame();

    const std::unique_ptr<QTimer> timer;
    QElapsedTimer sinceFrame;
    bool isPlaying = false;
    bool isTurning = false; // the frame changes by itself
};
