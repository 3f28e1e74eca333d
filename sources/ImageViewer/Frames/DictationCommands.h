#pragma once

#include "Platform/Commands/CommandTarget.h"

class DMLumedraFrameWnd;

// Starts the dictation of the shown studies. At sites where the information system does that, the radiologist stays
// with the images meanwhile.
class DictationCommands : public platform::CommandTarget {
public:
    explicit DictationCommands(DMLumedraFrameWnd& frame) : frame(frame) {}

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnStartDictation();
    void OnSetDictationSelection();
    void OnUpdateStartDictation(platform::CommandState& state);
    void OnUpdateDictation(platform::CommandState& state);
    void OnUpdateViewWorkList(platform::CommandState& state);

    DMLumedraFrameWnd& frame;
};
