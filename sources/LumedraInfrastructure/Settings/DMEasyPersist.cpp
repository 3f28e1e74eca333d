#include "LumedraInfrastructure/Settings/DMEasyPersist.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryString.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QLocale>

namespace {

// The mark after the first number of a date; 0 when nothing there can stand between numbers.
char SeparatorOf(std::string_view shortDateFormat) {
    const auto end = shortDateFormat.find_first_not_of("Mdy");
    constexpr std::string_view separators = "-/.,";
    return end != std::string_view::npos && separators.find(shortDateFormat[end]) != std::string_view::npos
               ? shortDateFormat[end]
               : '\0';
}

// Read once, and plain memory, so that it can be used until the very end of the program.
struct DateStyle {
    char mask[11] = {};
    char separator;
};

const DateStyle& GetDateStyle() {
    static const DateStyle style = [] {
        const auto format = QLocale::system().dateFormat(QLocale::ShortFormat).toStdString();
        DateStyle result;
        DateFormatMaskFor(format).copy(result.mask, sizeof result.mask - 1);
        result.separator = result.mask[result.mask[0] == 'C' ? 4 : 2];
        return result;
    }();
    return style;
}

bool hasSavingFailed = false;

} // namespace

bool DMEasyPersist::WriteString(const std::string& subKey, const std::string& name, const std::string& value,
                                bool perUser) {
    DMStringSetting setting(name, value);
    return DMRegistryString(subKey, setting, perUser).Write();
}

bool DMEasyPersist::ReadString(const std::string& subKey, const std::string& name, std::string& value, bool perUser) {
    DMStringSetting setting(name);
    if (!DMRegistryString(subKey, setting, perUser).Read())
        return false;
    value = setting.GetValue();
    return true;
}

bool DMEasyPersist::WriteDWORD(const std::string& subKey, const std::string& name, DWORD value, bool perUser) {
    return DMRegistryDWORD(subKey, name, value, perUser).Write();
}

bool DMEasyPersist::ReadDWORD(const std::string& subKey, const std::string& name, DWORD& value, bool perUser) {
    return DMRegistryDWORD(subKey, name, value, perUser).Read();
}

bool DMEasyPersist::DeleteKey(const std::string& subKey, const std::string& name) {
    DMRegistry registry(subKey + '\\' + name, {}, true);
    return !registry.HasSubKeys() && registry.DeleteKey();
}

bool DMEasyPersist::DeleteValue(const std::string& subKey, const std::string& name) {
    return DMRegistry(subKey, name, true).DeleteValue();
}

const char* DMEasyPersist::GetDateFormatMask() {
    return GetDateStyle().mask;
}

char DMEasyPersist::GetDateSeparator() {
    return GetDateStyle().separator;
}

std::string DateFormatMaskFor(std::string_view shortDateFormat) {
    const char separator = SeparatorOf(shortDateFormat);
    if (!separator)
        return "DD-MM-CCYY";
    const auto join = [separator](const char* first, const char* second, const char* third) {
        return std::string(first) + separator + second + separator + third;
    };
    switch (shortDateFormat.front()) {
    case 'y':
        return join("CCYY", "MM", "DD");
    case 'M':
        return join("MM", "DD", "CCYY");
    default:
        return join("DD", "MM", "CCYY");
    }
}

void TellRefusedWrite(int result, const std::string& message, std::source_location where) {
    if (result != platform::ERROR_ACCESS_DENIED)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, message, where);
    platform::ShowMessageBox(platform::LoadString(text::AccessDenied));
}

void RequireSaved(bool isSaved, const std::string& message, bool perUser, std::source_location where) {
    if (isSaved)
        return;
    hasSavingFailed = true;
    using platform::RegistryRoot;
    const auto& store = GetRegistryStore(perUser ? RegistryRoot::CurrentUser : RegistryRoot::LocalMachine);
    const std::string damage = store.GetDamage(); // a file that could not be read is not written over
    const std::string reason = store.CheckWritable() == platform::ERROR_ACCESS_DENIED
                                   ? "You may not write " + store.GetFile() + " or its folder.\n"
                               : damage.empty() ? "Perhaps the disk is full.\n"
                                                : damage + "\n";
    throw DMException(DMBasicErrorCode::FUNCTION_FAILED, message + reason, where);
}

bool HasSavingFailed() {
    return hasSavingFailed;
}

void ReadMachineString(const std::string& name, const std::string& subKey, const std::string& basePath,
                       std::string& value) {
    DMStringSetting setting(name);
    DMRegistryString registry(subKey, setting, false);
    registry.SetBasePath(basePath);
    if (registry.Read())
        value = setting.GetValue();
}

void WriteMachineString(const std::string& name, const std::string& subKey, const std::string& basePath,
                        const std::string& value) {
    DMStringSetting setting(name, value);
    DMRegistryString registry(subKey, setting, false);
    registry.SetBasePath(basePath);
    if (!registry.Write())
        TellRefusedWrite(registry.GetLastResult(), "Failed writing settings to registry.\n");
}
