#include "Lumedra/AbsentUser.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"

namespace {

constexpr const char* key = "Missed Messages";

} // namespace

AbsentUser::AbsentUser() : previous(platform::SetMessageBoxPresenter(this)) {}

AbsentUser::~AbsentUser() {
    platform::SetMessageBoxPresenter(previous);
    if (!missed.empty())
        DMRegistryRecord::Save(key, true, [this](DMRegistryRecord& record) { record.Exchange("Texts", missed); });
}

int AbsentUser::Show(const platform::MessageBoxRequest& request) {
    LogTrace(LogLevel::Error, "Nobody has read this message: " + request.text);
    missed.push_back(request.text);
    return platform::GetCautiousAnswer(request.buttons);
}

void AbsentUser::ShowMissedMessages() {
    std::vector<std::string> texts;
    DMRegistryRecord::Load(key, true, [&](DMRegistryRecord& record) { record.Exchange("Texts", texts); });
    if (texts.empty())
        return;
    DMRegistry(key, {}, true).DeleteKey();
    std::string text = "When your last session ended, there were these messages:";
    for (const auto& missed : texts)
        text += "\n\n" + missed;
    platform::ShowMessageBox(text);
}
