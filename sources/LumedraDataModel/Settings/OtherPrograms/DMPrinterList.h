#pragma once

#include "LumedraDataModel/Settings/DMConfigurationList.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterConfiguration.h"

#include <string>
#include <vector>

// What the user prints and exports on. Read-only printers are the same for all users of the machine, and only
// administrators change them. At most one printer is the default; a single one always is.
class DMPrinterList : public DMConfigurationList<DMPrinterConfiguration> {
public:
    bool LoadPrinters(); // false when there are none
    void SavePrinters();
    void LoadAnew(); // others may have changed them
    // With the layouts. For whom they are is told at CreateDefaultArchiveLocation.
    void CreateDefaultPrinters(bool afterDamage);

    DMPrinterConfiguration* FindPrinter(std::string_view name) const { return FindByName(*this, name); }
    DMPrinterConfiguration* GetPrinter(int index) const { return IsValidIndex(index) ? (*this)[index] : nullptr; }
    void UpdatePrinter(const DMPrinterConfiguration& printer, const DMPrinterConfiguration& values); // or adds it
    void RemovePrinter(const DMPrinterConfiguration* printer);
    bool MayDeletePrinter(std::string_view name) const; // else the user is told why not
    void DeletePrinter(std::string_view name) { RemovePrinter(FindPrinter(name)); }
    std::vector<std::string> DescribePrinters() const;

    const std::string& GetDefaultLayout() const { return defaultLayout; } // "1X1"
    const std::string& GetLayouts() const { return layouts; }             // parted by backslashes

private:
    std::vector<DMPrinterConfiguration> lastSeen; // for saving
    std::string defaultLayout;
    std::string layouts;
};
