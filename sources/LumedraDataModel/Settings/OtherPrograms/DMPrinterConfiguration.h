#pragma once

#include "LumedraInfrastructure/Values/DMNamedObject.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

// All that is configured of a printer, but for its name.
struct PrinterValues {
    bool operator==(const PrinterValues&) const = default;

    std::string type; // "Windows", "DICOM", or one of the file formats "Bitmap", "Gif", "Jpeg", "Png", "Tiff"
    bool isDefault = false;
    bool colour = false;

    // Of a page, in pixels, and where it goes. Printers of the system need neither.
    int width = 2048;
    int height = 2048;
    std::string path;

    // The DICOM print server.
    std::string aeTitle;
    std::string ipAddress;
    int port = 104;

    // What the DICOM print server is told, as it is written there.
    int minDensity = -1; // -1: nothing
    int maxDensity = -1;
    bool trim = false;
    std::string priority;
    std::string filmSize;
    std::string border;
    std::string emptyImage;
    std::string magnification;
    std::string orientation;
    std::string smoothing;
    std::string configData;
};

// Where images can be sent: a printer of the system, a DICOM print server, or files. Read-only ones are those of the
// machine.
class DMPrinterConfiguration : public DMNamedObject, public PrinterValues {
public:
    using IPAddress = std::array<int, 4>;

    using DMNamedObject::DMNamedObject;

    static const char* GetRegistryKey() { return "Printing"; }

    bool operator==(const DMPrinterConfiguration& other) const {
        return HasName(other.GetName()) && PrinterValues::operator==(other);
    }
    bool IsType(std::string_view text) const { return type == text; }

    // Of each number the lowest byte counts.
    void SetIPAddress(const IPAddress& address);
    std::optional<IPAddress> GetIPAddress() const; // nothing when the text is no such address
};
