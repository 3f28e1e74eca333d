#pragma once

#include "LumedraInfrastructure/Values/DMNamedObject.h"

// How other DICOM systems reach this workstation: its name, and the port on which its storage service listens.
class DMDicomConnectivityConfiguration : public DMNamedObject {
public:
    DMDicomConnectivityConfiguration(std::string aeTitle, int port) : aeTitle(std::move(aeTitle)), port(port) {}

    const std::string& GetAETitle() const { return aeTitle; }
    void SetAETitle(std::string title) { aeTitle = std::move(title); }
    int GetPort() const { return port; }
    void SetPort(int newPort) { port = newPort; }

private:
    std::string aeTitle;
    int port;
};
