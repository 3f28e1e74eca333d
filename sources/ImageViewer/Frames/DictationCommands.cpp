#include "ImageViewer/Frames/DictationCommands.h"

#include "Integration/Dictation/Speech.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

const platform::CommandMap& DictationCommands::GetCommandMap() const {
    using Commands = DictationCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::StartDictation, &Commands::OnStartDictation, &Commands::OnUpdateStartDictation},
            {command::SelectStudiesForDictation, &Commands::OnStartDictation, &Commands::OnUpdateDictation},
            {command::SetDictationSelection, &Commands::OnSetDictationSelection, &Commands::OnUpdateDictation},
            {command::ViewWorkList, nullptr, &Commands::OnUpdateViewWorkList},
        });
    return map;
}

void DictationCommands::OnStartDictation() {
    SpeechStartDictation(frame.GetLumedraDocument(), "");
}

void DictationCommands::OnSetDictationSelection() {
    SpeechStartDictation(frame.GetLumedraDocument(), "SET_SELECTION");
}

void DictationCommands::OnUpdateStartDictation(platform::CommandState& state) {
    OnUpdateDictation(state);
    state.checked = SpeechGetDictationPatient().has_value();
}

void DictationCommands::OnUpdateDictation(platform::CommandState& state) {
    state.enabled = CanStartDictation();
}

void DictationCommands::OnUpdateViewWorkList(platform::CommandState& state) {
    state.enabled = IsWorkListCommandEnabled();
}
