#include "LumedraGUI/Frames/FrameKeys.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraGUI/Resources/StoredRecords.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Texts/Resources.h"

namespace {

constexpr const char* acceleratorsKey = "Accelerators";
constexpr const char* definesValue = "Defines";

// The stored keys, and those of the program for commands that have none there. A key that the user has given to another
// command is lost to the program's.
platform::AcceleratorTable Merge(platform::AcceleratorTable stored) {
    constexpr std::uint8_t combination = platform::FVIRTKEY | platform::FSHIFT | platform::FCONTROL | platform::FALT;
    const platform::AcceleratorTable custom = stored;
    for (platform::Accelerator standard : platform::LoadAccelerators()) {
        if (std::ranges::find(custom, standard.command, &platform::Accelerator::command) != custom.end())
            continue;
        const bool isTaken = std::ranges::any_of(custom, [&](const platform::Accelerator& other) {
            return other.key == standard.key && (other.flags & combination) == (standard.flags & combination);
        });
        if (isTaken)
            standard.flags = 0, standard.key = 0;
        stored.push_back(standard);
    }
    return stored;
}

} // namespace

void LoadAcceleratorTable(DMLumedraDoc& document) {
    std::string text;
    if (DMEasyPersist::ReadString(acceleratorsKey, definesValue, text, true)) {
        const auto stored = StoredRecords::Parse(text, 3);
        platform::AcceleratorTable table;
        for (const auto& record : stored.records)
            table.push_back({static_cast<std::uint8_t>(record[1]), static_cast<std::uint16_t>(record[2]), record[0]});
        if (stored.count == table.size())
            document.SetDefaultAccelerator(Merge(table));
        else
            DMEasyPersist::DeleteValue(acceleratorsKey, definesValue);
    }
    if (document.GetDefaultAccelerator().empty())
        document.SetDefaultAccelerator(platform::LoadAccelerators());
}

void SaveAcceleratorTable(const DMLumedraDoc& document) {
    std::vector<std::vector<unsigned>> records;
    for (const platform::Accelerator& accelerator : document.GetDefaultAccelerator())
        records.push_back({accelerator.command, accelerator.flags, accelerator.key});
    RequireSaved(DMEasyPersist::WriteString(acceleratorsKey, definesValue, StoredRecords::Format(records), true),
                 "The changed keys could not be saved, and are gone when Lumedra ends.\n");
}
