#include "LumedraGUI/Dialogs/Workstation/DMSetLogLevelDialog.h"

#include "Platform/Texts/StringTable.h"

#include <QComboBox>

namespace {

constexpr int levelList = 5615;

constexpr struct {
    unsigned name;
    LogLevel level;
} levels[] = {
    {5183, LogLevel::Audit}, {5185, LogLevel::Error}, {5187, LogLevel::Warn},
    {5186, LogLevel::Info},  {5184, LogLevel::Debug},
};

} // namespace

DMSetLogLevelDialog::DMSetLogLevelDialog(QWidget* parent) : Dialog("Set Log Level", parent) {
    SetContent(Column({Row({"&Log Level:", New<QComboBox>(levelList)}),
                       Explanation("The log holds the messages of this level and of those above it in the list. Info "
                                   "and Debug write a lot: they are for finding the cause of a problem.")}));
    std::vector<std::pair<std::string, int>> entries;
    for (const auto& [name, level] : levels)
        entries.emplace_back(platform::LoadString(name), static_cast<int>(level));
    const LogLevel current = GetLogThreshold();
    const bool isKnown =
        std::ranges::find(levels, current, [](const auto& entry) { return entry.level; }) != std::end(levels);
    FillCombo(levelList, entries, static_cast<int>(isKnown ? current : LogLevel::Audit));
}

LogLevel DMSetLogLevelDialog::GetLevel() const {
    return static_cast<LogLevel>(GetChosen(levelList).value());
}
