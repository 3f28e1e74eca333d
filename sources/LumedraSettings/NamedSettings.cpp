#include "LumedraSettings/NamedSettings.h"

#include "Platform/System/NativePath.h"

#include <QRegularExpression>

#include <stdexcept>

using platform::RegistryRoot;
using platform::RegistryType;
using Owner = SettingDefinition::Owner;

namespace {

constexpr SettingDefinition lists[] = {
    {{},
     Owner::UserOrMachine,
     "Drives",
     "*",
     RegistryType::String,
     "",
     "The folder for a drive letter, such as D in D:\\images."},
    {{},
     Owner::Machine,
     "RelevantStudy\\Criteria*\\DicomAttribute*",
     "Tag",
     RegistryType::Dword,
     "",
     "An earlier study is relevant when this attribute has the same value, such as 0x00080060 for the modality, and so "
     "have all others of the same Criteria. Both are numbered from 1. The first Criteria that finds one decides.",
     "0x[0-9a-f]{8}"},
    {{},
     Owner::Machine,
     "RelevantStudy\\Criteria*\\DicomAttribute*\\IgnoreValues",
     "*",
     RegistryType::String,
     "",
     "Studies with this value have no relevant ones. Set it to an empty text."},
    {{},
     Owner::Machine,
     "RelevantStudy\\Criteria*\\DicomAttribute*\\EqualValues*",
     "*",
     RegistryType::String,
     "",
     "Values of the same EqualValues, numbered from 1, count as one. Set them to an empty text."},
};

QString ToName(const std::string& key, const std::string& name) {
    return QString::fromStdString(key).replace('\\', '/') + '/' + QString::fromStdString(name);
}

bool IsMeant(const SettingDefinition& definition, const QString& name) {
    const auto pattern = QRegularExpression::wildcardToRegularExpression(ToName(definition.key, definition.name));
    return QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption).match(name).hasMatch();
}

RegistryRoot GetRootToChange(const NamedSetting& setting) {
    const auto roots = GetRoots(*setting.definition);
    const bool mayChangeLast = GetRegistryStore(roots.back()).CheckWritable() == platform::ERROR_SUCCESS;
    return mayChangeLast ? roots.back() : roots.front();
}

std::string Format(const SettingValue& value) {
    constexpr DWORD lowestTag = 0x10000;
    if (const auto* const number = std::get_if<DWORD>(&value))
        return (*number < lowestTag ? QString::number(*number) : QString::asprintf("0x%08x", *number)).toStdString();
    const auto* const text = std::get_if<std::string>(&value);
    return text ? *text : std::string();
}

SettingValue Parse(const std::string& text, RegistryType type) {
    if (type != RegistryType::Dword)
        return text;
    bool isNumber = false;
    const DWORD number = QString::fromStdString(text).toUInt(&isNumber, 0);
    if (!isNumber)
        throw std::runtime_error("\"" + text + "\" is no number.");
    return number;
}

// The workstation is not started where this program is: it needs the whole path.
void RequireFolder(const std::string& value) {
    const auto path = platform::NativePath(value);
    std::error_code error;
    if (!path.is_absolute() || !std::filesystem::is_directory(path, error))
        throw std::runtime_error("\"" + value + "\" is not the whole path of a folder.");
}

} // namespace

std::string GetName(const NamedSetting& setting) {
    return ToName(setting.key, setting.name).toStdString();
}

std::optional<NamedSetting> FindKnownSetting(const std::string& wanted) {
    const QString name = QString::fromStdString(wanted).replace('\\', '/');
    for (const std::span<const SettingDefinition> definitions :
         {GetSettingDefinitions(), std::span<const SettingDefinition>(lists)})
        for (const SettingDefinition& definition : definitions)
            if (IsMeant(definition, name))
                return definitions.data() == lists
                           ? NamedSetting{&definition, name.section('/', 0, -2).replace('/', '\\').toStdString(),
                                          name.section('/', -1).toStdString()}
                           : NamedSetting{&definition, definition.key, definition.name};
    return std::nullopt;
}

NamedSetting FindSetting(const std::string& wanted) {
    if (auto setting = FindKnownSetting(wanted))
        return *setting;
    throw std::runtime_error("There is no setting \"" + wanted + "\". \"lumedra-settings list\" names them all.");
}

void RequireAllowed(const NamedSetting& setting, const SettingValue& value) {
    const auto allowed = QRegularExpression::anchoredPattern(setting.definition->allowed);
    if (!QRegularExpression(allowed).match(QString::fromStdString(Format(value))).hasMatch())
        throw std::runtime_error(GetName(setting) + " cannot have this value. " + setting.definition->purpose);
}

std::vector<NamedSetting> GetNamedSettings() {
    std::vector<NamedSetting> settings;
    for (const SettingDefinition& definition : GetSettingDefinitions())
        settings.push_back({&definition, definition.key, definition.name});
    for (const SettingDefinition& list : lists) {
        settings.push_back({&list, list.key, list.name});
        for (const RegistryRoot root : GetRoots(list))
            for (const std::string& key : GetStoredKeys(root))
                for (const std::string& name : GetStoredNames(root, key))
                    if (IsMeant(list, ToName(key, name)))
                        settings.push_back({&list, key, name});
    }
    return settings;
}

std::string ReadSetting(const NamedSetting& setting) {
    for (const RegistryRoot root : GetRoots(*setting.definition))
        if (const auto value = ReadStored(root, setting.key, setting.name))
            return Format(*value);
    return setting.definition->initial;
}

void ChangeSetting(const NamedSetting& setting, const std::string& value) {
    const SettingValue parsed = Parse(value, setting.definition->type);
    RequireAllowed(setting, parsed);
    if (setting.definition->isFolder && !value.empty())
        RequireFolder(value);
    Store(GetRootToChange(setting), setting.key, setting.name, parsed);
}

void ResetSetting(const NamedSetting& setting) {
    DeleteStored(GetRootToChange(setting), setting.key, setting.name);
}
