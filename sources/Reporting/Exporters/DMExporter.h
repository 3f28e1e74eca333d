#pragma once

#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterConfiguration.h"

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

class QImage;

// Takes the finished pages of one print or export and puts them where the printer's configuration says. For each page:
// StartJob, ExportBitmap, EndJob, or AbortJob when one of these has failed. Failures are thrown; what was written of
// the page by then is deleted. Does not need the user-interface thread.
class DMExporter {
public:
    // The configuration must outlive the exporter.
    DMExporter(const DMPrinterConfiguration& configuration, int columns, int rows);
    virtual ~DMExporter() = default;
    DMExporter(const DMExporter&) = delete;
    DMExporter& operator=(const DMExporter&) = delete;

    virtual void StartJob() {}
    virtual void EndJob() {}
    virtual void AbortJob() {}
    virtual void ExportBitmap(const QImage& page);
    virtual bool UsesFolder() const { return true; } // it writes files

    int GetWidth() const { return configuration.width; } // of a page, in pixels
    int GetHeight() const { return configuration.height; }
    bool IsColour() const { return configuration.colour; }
    int GetColumns() const { return columns; }
    int GetRows() const { return rows; }
    const std::string& GetType() const { return configuration.type; }

    // With a drive letter, as settings have it.
    const std::string& GetFolder() const { return folder; }
    void SetFolder(std::string newFolder) { folder = std::move(newFolder); }
    // Without one, files are named after the time.
    void SetBaseFileName(std::string name) { baseFileName = std::move(name); }
    const std::string& GetBaseFileName() const { return baseFileName; }
    const std::vector<std::filesystem::path>& GetFiles() const { return files; } // one for each page so far

    const std::string& GetOwner() const { return owner; }     // the user
    const std::string& GetStation() const { return station; } // the computer
    static const char* GetProgramName() { return "Lumedra"; }
    static const char* GetLabel() { return GetProgramName(); } // of print jobs

protected:
    // The page has a format that RasterRows.h knows.
    virtual void WriteRaster(const QImage& page);

    const DMPrinterConfiguration& GetConfiguration() const { return configuration; }
    std::filesystem::path GetNativeFolder() const;
    std::filesystem::path MakeFile(const std::string& extension); // a new, empty one for the next page

private:
    const DMPrinterConfiguration& configuration;
    const int columns;
    const int rows;
    std::string folder;
    std::string baseFileName;
    std::vector<std::filesystem::path> files;
    const std::string owner;
    const std::string station;
};

// The exporter for the type of the printer. Throws UnknownExporter for any other type.
std::unique_ptr<DMExporter> CreateExporter(const DMPrinterConfiguration& configuration, int columns, int rows);
