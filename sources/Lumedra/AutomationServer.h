#pragma once

#include "Platform/System/DBusService.h"

#include <vector>

class DMLumedraDoc;
class DMViewerManager;

// What other programs, first of all information systems, can have this one do over the session bus.
class AutomationServer {
public:
    AutomationServer();

    // Whoever calls before waits, also while the user still reads the program's conditions.
    void Serve(DMLumedraDoc& newDocument, DMViewerManager& newViewerManager);

    // While the program ends: it can have questions for the user, and until it has gone the bus could not start
    // another.
    void Refuse();

    // Has the bus start the program when somebody calls it, or no longer, as the last word of the command line wants:
    // "RegServer" or "UnregServer" behind a minus sign or slash. False when it wants neither.
    static bool RegisterAsAsked();

private:
    std::vector<platform::DBusMethod> GetMethods();

    DMLumedraDoc* document = nullptr;
    DMViewerManager* viewerManager = nullptr;
    platform::DBusService service;
};
