#pragma once

#include "DicomDataModel/Network/DicomMessage.h"

// A peer that has opened an association with us, and the message that it is sending.
struct DicomGuest {
    std::shared_ptr<DMDicomAssociation> association;
    DicomPart part;          // that comes now
    DicomMessage message;    // whose data set this is, when it is one
    bool isExpected = false; // this data set
};
