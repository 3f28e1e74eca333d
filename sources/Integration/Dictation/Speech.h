#pragma once

#include <optional>
#include <string>

class DMLumedraDoc;

// Dictation, as the rest of the program knows it: an outside system records what the radiologist says about the studies
// that it is told, and reports when he has finished. For the user-interface thread.

// False when nothing has been started: another dictation is in progress, or the user has been told why. What the text
// means depends on the site; SET_SELECTION asks the user for the study.
bool SpeechStartDictation(DMLumedraDoc& document, const std::string& commandText);
void SpeechDictationFinished(DMLumedraDoc& document, const std::string& accessionNumber, int resultCode);

struct DictationPatient {
    std::string id;
    std::string name;
};
std::optional<DictationPatient> SpeechGetDictationPatient(); // nothing when no dictation is in progress
// Asks the user whether to give up the one in progress. Returns at once: whoever wants the next one does not wait.
void SpeechOfferToGiveUp();

void DeleteSpeech(); // before the document goes

// What the image windows offer: at some sites only the information system starts a dictation.
bool IsDictationCommandEnabled();
bool IsWorkListCommandEnabled();
// Also while one is in progress, which the user may then give up.
bool CanStartDictation();
