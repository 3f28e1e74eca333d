#include "Integration/PacsConnect/DMPCASpeechStarter.h"

#include "Integration/Dictation/Speech.h"
#include "Integration/Dictation/SpeechFactory.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"

DMErrorCode DMPCASpeechStarter::Start(const std::vector<std::string>& accessionNumbers) const {
    constexpr unsigned accessionNumberOption = 4016;
    if (accessionNumbers.size() != 1)
        return DMErrorCodePacsConnect::MultipleAccNumbersWithSpeech;
    if (!ReadSpeechSettings()) {
        platform::ShowMessageBox("The dictation was not started, because the dictation system has not been chosen yet. "
                                 "That is done in the menu \"Configuration\".");
        return DMErrorCodePacsConnect::LumedraUnknown;
    }
    std::string text = platform::LoadString(accessionNumberOption) + accessionNumbers.front();
    for (const auto& addition : {firstText, secondText})
        text += addition.empty() ? "" : " " + addition;
    return SpeechStartDictation(document, text) ? DMErrorCodePacsConnect::OK : DMErrorCodePacsConnect::LumedraUnknown;
}

void DictationFinished(const std::string& accessionNumber, int status, DMLumedraDoc& document) {
    SpeechDictationFinished(document, accessionNumber, status);
}
