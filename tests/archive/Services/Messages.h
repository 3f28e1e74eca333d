#pragma once

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmnet/dimse.h>

#include <string>

namespace archive {

// What the commands of all requests have in common; what a kind of request lacks is 0 or empty.
struct Request {
    T_DIMSE_Command command = DIMSE_NOTHING;
    Uint16 messageId = 0;
    std::string sopClass;
    std::string instance;
    bool hasData = false;
    Uint16 action = 0;       // the Action Type ID
    std::string destination; // where a C-MOVE sends the objects
};

Request ReadRequest(const T_DIMSE_Message& message); // its command is DIMSE_NOTHING when the archive knows no such kind

T_DIMSE_Message MakeAnswer(const Request& request, Uint16 status, bool withData);

const char* NameOf(T_DIMSE_Command command);

} // namespace archive
