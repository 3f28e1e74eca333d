#pragma once

#include "DicomDataModel/Network/DicomNegotiation.h"

#include <cstdint>
#include <string>

// An open association of the toolkit.
struct DMDicomAssociationImplementation {
    AssociationPointer association;
    std::string abstractSyntax;
    T_ASC_PresentationContextID presentationContextId = 0; // none of its own on the accepting side
    std::uint16_t messageId = 0;                           // of the last request
    bool acceptingSide = false;
};
