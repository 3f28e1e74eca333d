#pragma once

#include "Platform/System/Types.h"

#include <QObject>

#include <optional>
#include <string>

class DMFrame;

// For how long each frame of a movie is shown, in all viewports. A movie that tells how fast it was taken begins with
// that; all others are as fast as the user has chosen, which is kept for the next time.
class MovieRate : public QObject {
    Q_OBJECT

public:
    static constexpr DWORD shortestDelay = 20, longestDelay = 2000; // in milliseconds

    static MovieRate& Get();

    DWORD GetDelay() const;
    void ChooseDelay(DWORD milliseconds);
    void Follow(const DMFrame& frame); // whose movie begins
    void Save();

signals:
    void Changed();

private:
    std::optional<DWORD> chosenDelay; // not saved yet
    std::optional<DWORD> movieDelay;  // of the present movie, until the user chooses another one
    std::string movie;                // its image
};
