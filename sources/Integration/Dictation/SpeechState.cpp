#include "Integration/Dictation/SpeechState.h"

#include "Integration/Dictation/Speech.h"

namespace {

struct {
    bool dictationInProgress = false;
    bool dictationCommandEnabled = true;
    bool workListCommandEnabled = true;
    std::string textC;
    std::string textD;
} state;

} // namespace

bool IsDictationInProgress() {
    return state.dictationInProgress;
}

void SetDictationInProgress(bool inProgress) {
    state.dictationInProgress = inProgress;
}

bool IsDictationCommandEnabled() {
    return state.dictationCommandEnabled;
}

void SetDictationCommandFlag(bool enabled) {
    state.dictationCommandEnabled = enabled;
}

bool IsWorkListCommandEnabled() {
    return state.workListCommandEnabled;
}

void SetWorkListCommandFlag(bool enabled) {
    state.workListCommandEnabled = enabled;
}

const std::string& GetDictationTextC() {
    return state.textC;
}

const std::string& GetDictationTextD() {
    return state.textD;
}

void SetDictationTextC(std::string text) {
    state.textC = std::move(text);
}

void SetDictationTextD(std::string text) {
    state.textD = std::move(text);
}
