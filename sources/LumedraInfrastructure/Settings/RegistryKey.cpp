#include "LumedraInfrastructure/Settings/RegistryKey.h"

#include "LumedraInfrastructure/Errors/Log.h"

using platform::RegistryType;

platform::RegistryStore& GetRegistryStore(platform::RegistryRoot root) {
    static std::array<std::once_flag, 2> examined;
    auto& store = platform::RegistryStore::Of(root);
    std::call_once(examined.at(static_cast<std::size_t>(root)), [&store] {
        if (const auto damage = store.GetDamage(); !damage.empty())
            LogTrace(LogLevel::Error, damage + "\n");
    });
    return store;
}

int RegistryKey::Open(platform::RegistryRoot root, const std::string& newPath, bool forWriting) {
    auto& opened = GetRegistryStore(root);
    if (!opened.KeyExists(newPath))
        return platform::ERROR_FILE_NOT_FOUND;
    if (const int refusal = forWriting ? opened.CheckWritable() : platform::ERROR_SUCCESS)
        return refusal;
    store = &opened;
    path = newPath;
    return platform::ERROR_SUCCESS;
}

int RegistryKey::Create(platform::RegistryRoot root, const std::string& newPath) {
    auto& opened = GetRegistryStore(root);
    if (const int refusal = opened.CreateKey(newPath))
        return refusal;
    store = &opened;
    path = newPath;
    return platform::ERROR_SUCCESS;
}

void RegistryKey::Close() {
    store = nullptr;
}

int RegistryKey::Read(std::string_view name, DWORD& value) const {
    std::string data;
    const int result = Read(name, RegistryType::Dword, data);
    if (result == platform::ERROR_SUCCESS) {
        value = 0;
        for (std::size_t byte = 0; byte < sizeof value; ++byte)
            value |= static_cast<DWORD>(static_cast<BYTE>(data.at(byte))) << 8 * byte;
    }
    return result;
}

int RegistryKey::Read(std::string_view name, std::string& text) const {
    std::string data;
    const int result = Read(name, RegistryType::String, data);
    if (result == platform::ERROR_SUCCESS)
        text = data.substr(0, data.find('\0'));
    return result;
}

int RegistryKey::Read(std::string_view name, std::vector<std::string>& texts) const {
    std::string data;
    const int result = Read(name, RegistryType::MultiString, data);
    if (result != platform::ERROR_SUCCESS)
        return result;
    texts.clear();
    for (std::size_t start = 0, end; (end = data.find('\0', start)) != std::string::npos; start = end + 1)
        if (end > start)
            texts.push_back(data.substr(start, end - start));
    return result;
}

int RegistryKey::Read(std::string_view name, std::vector<BYTE>& bytes) const {
    std::string data;
    const int result = Read(name, RegistryType::Binary, data);
    if (result == platform::ERROR_SUCCESS)
        bytes.assign(data.begin(), data.end());
    return result;
}

int RegistryKey::Write(std::string_view name, DWORD value) {
    std::string data;
    for (std::size_t byte = 0; byte < sizeof value; ++byte)
        data += static_cast<char>(value >> 8 * byte);
    return Write(name, RegistryType::Dword, std::move(data));
}

int RegistryKey::Write(std::string_view name, const std::string& text) {
    return Write(name, RegistryType::String, text);
}

int RegistryKey::Write(std::string_view name, const std::vector<std::string>& texts) {
    std::string data;
    for (const auto& text : texts)
        if (!text.empty())
            data.append(text).push_back('\0');
    return Write(name, RegistryType::MultiString, std::move(data));
}

int RegistryKey::Write(std::string_view name, const std::vector<BYTE>& bytes) {
    return Write(name, RegistryType::Binary, std::string(bytes.begin(), bytes.end()));
}

int RegistryKey::DeleteValue(std::string_view name) {
    return store ? store->DeleteValue(path, name) : platform::ERROR_FILE_NOT_FOUND;
}

int RegistryKey::Read(std::string_view name, RegistryType type, std::string& data) const {
    platform::RegistryValue value;
    if (const int result = store ? store->Read(path, name, value) : platform::ERROR_FILE_NOT_FOUND)
        return result;
    if (value.type != type)
        return platform::ERROR_INVALID_DATA;
    data = std::move(value.data);
    return platform::ERROR_SUCCESS;
}

int RegistryKey::Write(std::string_view name, RegistryType type, std::string data) {
    return store ? store->Write(path, name, {type, std::move(data)}) : platform::ERROR_FILE_NOT_FOUND;
}
