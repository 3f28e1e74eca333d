#include "Support/StoredForm.h"

#include "LumedraInfrastructure/Settings/DMRegistry.h"

namespace test {

namespace {

std::string DescribeNumber(const std::string& data) {
    unsigned number = 0;
    for (auto byte = data.rbegin(); byte != data.rend(); ++byte)
        number = number << 8 | static_cast<unsigned char>(*byte);
    return "dword:" + std::to_string(number);
}

std::string Describe(const platform::RegistryValue& value) {
    switch (value.type) {
    case platform::RegistryType::Dword:
        return DescribeNumber(value.data);
    case platform::RegistryType::String:
        return "text:" + value.data;
    case platform::RegistryType::MultiString: {
        auto texts = value.data;
        std::ranges::replace(texts, '\0', ',');
        return "texts:" + texts;
    }
    case platform::RegistryType::Binary:
        return "bytes:" + value.data;
    }
    return "?";
}

void Collect(const platform::RegistryStore& store, const std::string& top, const std::string& below,
             std::map<std::string, std::string>& form) {
    const auto path = below.empty() ? top : top + '\\' + below;
    for (const auto& name : store.ValueNames(path)) {
        platform::RegistryValue value;
        store.Read(path, name, value);
        form[below + '|' + name] = Describe(value);
    }
    for (const auto& key : store.SubKeys(path))
        Collect(store, top, below.empty() ? key : below + '\\' + key, form);
}

} // namespace

std::map<std::string, std::string> StoredForm(const std::string& subKey, platform::RegistryRoot root) {
    std::map<std::string, std::string> form;
    Collect(platform::RegistryStore::Of(root), DMRegistry::defaultBasePath + subKey, {}, form);
    return form;
}

void ClearSettings() {
    for (const auto root : {platform::RegistryRoot::CurrentUser, platform::RegistryRoot::LocalMachine})
        platform::RegistryStore::Of(root).DeleteTree("Software");
}

} // namespace test
