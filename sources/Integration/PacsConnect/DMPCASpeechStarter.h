#pragma once

#include "Integration/PacsConnect/DMErrorCodePacsConnect.h"

#include <string>
#include <vector>

class DMLumedraDoc;

// Begins the dictation that a command wants for its study.
class DMPCASpeechStarter {
public:
    explicit DMPCASpeechStarter(DMLumedraDoc& document) : document(document) {}

    // For the dictation system, as the command has them, with their option letters.
    std::string firstText;
    std::string secondText;

    DMErrorCode Start(const std::vector<std::string>& accessionNumbers) const;

private:
    DMLumedraDoc& document;
};

// The information system reports the end of a dictation.
void DictationFinished(const std::string& accessionNumber, int status, DMLumedraDoc& document);
