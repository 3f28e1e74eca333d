#pragma once

#include "Integration/Dictation/DMSelection.h"
#include "Integration/Dictation/DMSpeechSystem.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMSpeechSetting.h"

// Makes the dictation system and the selection behaviour that this site has configured, and keeps them until it has
// configured others.
class SpeechFactory {
public:
    explicit SpeechFactory(DMLumedraDoc& document) : document(document) {}

    // Null when there is none. Where nobody has decided yet, the user is asked to. The one that was got before may go,
    // so none of its dictations must be in progress.
    DMSpeechSystem* GetSpeechSystem();

private:
    void MakeSpeechSystem(const DMSpeechConfiguration& configuration);

    DMLumedraDoc& document;
    std::unique_ptr<DMSelection> selection; // longer than the system, which asks it
    std::shared_ptr<DMSpeechSystem> system;
    DMSpeechConfiguration used; // to make them
};

std::optional<DMSpeechConfiguration> ReadSpeechSettings(); // nothing when nobody has decided on a dictation system yet
int ProbeG2Version();                                      // of the product on this machine: 2 or 3
