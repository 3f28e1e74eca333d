#pragma once

#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterConfiguration.h"
#include "LumedraDataModel/Settings/SharedListSetting.h"

// Keeps the printers and the layouts of pages. An administrator's layouts are those of the machine, which come before
// the user's.
class DMPrintersSetting : public SharedListSetting<DMPrinterConfiguration> {
public:
    // Layouts are texts such as "1X2"; those to choose from are parted by backslashes.
    DMPrintersSetting(List& printers, Entries& lastSeen, std::string& defaultLayout, std::string& layouts)
        : SharedListSetting(DMPrinterConfiguration::GetRegistryKey(), printers, lastSeen),
          defaultLayout(defaultLayout),
          layouts(layouts) {}

    bool Load() override;

private:
    void LoadLayouts();
    Entries Read(bool perUser) const override;
    Entries Merge(Entries former, Entries mine, Entries stored) const override;
    int Write(bool perUser, Entries entries) override;

    std::string& defaultLayout;
    std::string& layouts;
};
