#pragma once

#include "LumedraDataModel/Settings/ListMemory.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterConfiguration.h"
#include "LumedraInfrastructure/Settings/DMSetting.h"
#include "LumedraInfrastructure/Values/DMVectorManager.h"

// Keeps the printers, read-only ones for the whole machine and the others for the user, and the layouts of pages. An
// administrator's layouts are those of the machine, which come before the user's.
class DMPrintersSetting : public DMSetting {
public:
    using Printers = DMVectorManager<DMPrinterConfiguration>;

    // Layouts are texts such as "1X2"; those to choose from are parted by backslashes.
    // The memory belongs to the list.
    DMPrintersSetting(Printers& printers, ListMemory<DMPrinterConfiguration>& memory, std::string& defaultLayout,
                      std::string& layouts)
        : DMSetting(DMPrinterConfiguration::GetRegistryKey()),
          printers(printers),
          memory(memory),
          defaultLayout(defaultLayout),
          layouts(layouts) {}

    // In what the type of the second one stores. Which printer is the default is another question.
    static bool IsSame(const DMPrinterConfiguration& known, const DMPrinterConfiguration& stored);

    // Adds what is stored, first the printers of the machine, which hide the user's of the same name. False when there
    // is no printer then.
    bool Load() override;
    // False when the registry failed. Only administrators change what belongs to the machine, and leave what others of
    // them have changed meanwhile.
    [[nodiscard]] bool Save() override;
    std::vector<DMPrinterConfiguration> ReadForMachine() const; // as they are stored now
    // Whether another administrator has added or changed it meanwhile. Then it is taken in as he has stored it.
    bool TakeOthersChange(const std::string& name);

private:
    void LoadLayouts();
    void Load(bool perUser);
    bool SaveForMachine();
    bool SaveForUser();
    bool Write(bool perUser, std::vector<DMPrinterConfiguration> stored);

    Printers& printers;
    ListMemory<DMPrinterConfiguration>& memory;
    std::string& defaultLayout;
    std::string& layouts;
};
