#include "LumedraInfrastructure/Errors/MissedMessages.h"

#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"
#include "Platform/Dialogs/MessageBox.h"

namespace {

constexpr const char* key = "Missed Messages";

std::vector<std::string> Load() {
    std::vector<std::string> messages;
    DMRegistryRecord::Load(key, true, [&](DMRegistryRecord& record) { record.Exchange("Texts", messages); });
    return messages;
}

} // namespace

void KeepMissedMessages(const std::vector<std::string>& messages) {
    if (messages.empty())
        return;
    std::vector<std::string> all = Load();
    all.insert(all.end(), messages.begin(), messages.end());
    DMRegistryRecord::Save(key, true, [&](DMRegistryRecord& record) { record.Exchange("Texts", all); });
}

void ShowMissedMessages() {
    const std::vector<std::string> messages = Load();
    if (messages.empty())
        return;
    std::string text = "When your last session ended, there were these messages:";
    for (const auto& message : messages)
        text += "\n\n" + message;
    if (platform::ShowMessageBox(text) == platform::IDOK)
        DMRegistry(key, {}, true).DeleteKey();
}
