#include "LumedraSettings/SettingsFile.h"

#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "LumedraSettings/NamedSettings.h"
#include "LumedraSettings/StoredSettings.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <stdexcept>

using platform::RegistryRoot;

namespace {

// A workstation's own title and port, which of its monitors is which, and what its last session was about.
constexpr const char* ownKeys[] = {"DicomConnectivity", "Monitor Manager", "Session"};
constexpr const char* selectedPatient = "Selected Patient";

constexpr const char* bytes = "bytes"; // the member that holds those of a binary value
constexpr const char* owner = "settings of";
constexpr const char* whole = "in place of all"; // also of what the file does not have

QString GetOwner(RegistryRoot root) {
    return root == RegistryRoot::CurrentUser ? "user" : "machine";
}

QString GetTopKey(const QString& key) {
    return key.section('\\', 0, 0);
}

// Also what it could not read and has set aside.
bool IsOwn(const QString& key) {
    return GetTopKey(key).contains(".damaged-") || std::ranges::any_of(ownKeys, [&](const char* own) {
               return GetTopKey(key).compare(QString(own), Qt::CaseInsensitive) == 0;
           });
}

struct JsonWriter {
    QJsonValue operator()(DWORD number) const { return static_cast<qint64>(number); }
    QJsonValue operator()(const std::string& text) const { return QString::fromStdString(text); }
    QJsonValue operator()(const std::vector<std::string>& texts) const {
        QJsonArray array;
        for (const std::string& text : texts)
            array.append(QString::fromStdString(text));
        return array;
    }
    QJsonValue operator()(const std::vector<BYTE>& data) const {
        const QByteArray copy(reinterpret_cast<const char*>(data.data()), static_cast<qsizetype>(data.size()));
        return QJsonObject{{bytes, QString::fromLatin1(copy.toBase64())}};
    }
};

SettingValue FromJson(const QJsonValue& value) {
    if (value.isString())
        return value.toString().toStdString();
    if (const qint64 number = value.toInteger(-1); number >= 0 && number <= std::numeric_limits<DWORD>::max())
        return static_cast<DWORD>(number);
    if (value.isArray()) {
        std::vector<std::string> texts;
        for (const QJsonValue& text : value.toArray())
            texts.push_back(text.toString().toStdString());
        return texts;
    }
    if (!value[bytes].isString())
        throw std::runtime_error("The file has a value that no setting can have.");
    const QByteArray data = QByteArray::fromBase64(value[bytes].toString().toLatin1());
    return std::vector<BYTE>(data.begin(), data.end());
}

bool IsTitle(const SettingValue& value) {
    constexpr std::size_t longest = 16;
    const auto isAllowed = [](char letter) { return letter >= ' ' && letter <= '~' && letter != '\\'; };
    const auto* const title = std::get_if<std::string>(&value);
    return title && title->size() <= longest && std::ranges::all_of(*title, isAllowed);
}

template <DWORD lowest, DWORD highest>
bool IsBetween(const SettingValue& value) {
    const auto* const number = std::get_if<DWORD>(&value);
    return number && *number >= lowest && *number <= highest;
}

bool IsName(const SettingValue& value) {
    const auto* const name = std::get_if<std::string>(&value);
    return name && !name->empty();
}

// What archives and printers need. One with a wrong value would be left out, or reached at a default address.
constexpr struct {
    std::string_view keys; // as they begin
    const char* name;
    bool (*isAllowed)(const SettingValue& value);
    const char* explanation;
} needed[] = {{"ArchiveLocations\\", "Location Name", IsName, "An archive needs a name."},
              {"ArchiveLocations\\", "Archive Type", IsBetween<1, 2>, "1 is an archive, 2 a disc."},
              {"", "Port Number", IsBetween<0, 65535>, "A port is a number up to 65535."},
              {"", "Port", IsBetween<0, 65535>, "A port is a number up to 65535."},
              {"", "Application Entity Title", IsTitle, "A title has up to 16 letters, digits and signs."},
              {"", "AE", IsTitle, "A title has up to 16 letters, digits and signs."}};

void RequireUsable(const std::string& key, const std::string& name, const SettingValue& value) {
    if (const auto setting = FindKnownSetting(key + '/' + name))
        RequireAllowed(*setting, value);
    for (const auto& rule : needed)
        if (key.starts_with(rule.keys) && name == rule.name && !rule.isAllowed(value))
            throw std::runtime_error(key + '/' + name + " cannot have the value in the file. " + rule.explanation);
}

} // namespace

std::string ExportSettings(RegistryRoot root, bool isToRestoreAll) {
    const platform::RegistryReading reading(GetRegistryStore(root)); // one state of them all
    QJsonObject keys{{owner, GetOwner(root)}};
    if (isToRestoreAll)
        keys.insert(whole, true);
    for (const std::string& key : GetStoredKeys(root)) {
        if (IsOwn(QString::fromStdString(key)))
            continue;
        QJsonObject values;
        for (const std::string& name : GetStoredNames(root, key))
            if (const auto value = ReadStored(root, key, name); value && name != selectedPatient)
                values.insert(QString::fromStdString(name), std::visit(JsonWriter(), *value));
        keys.insert(QString::fromStdString(key), values);
    }
    return QJsonDocument(keys).toJson().toStdString();
}

void ImportSettings(RegistryRoot root, const std::string& text) {
    const QJsonDocument file = QJsonDocument::fromJson(QByteArray::fromStdString(text));
    QJsonObject keys = file.object();
    const QString theirs = keys.take(owner).toString();
    if (theirs.isEmpty())
        throw std::runtime_error("This is no file that \"lumedra-settings export\" has written.");
    if (theirs != GetOwner(root))
        throw std::runtime_error("This file has the settings of a " + theirs.toStdString() + ".");
    const bool restoresAll = keys.take(whole).toBool();
    platform::RegistryTransaction transaction(root);
    RequireDone(transaction.GetRefusal());
    QStringList replaced = keys.keys();
    if (restoresAll)
        for (const std::string& key : GetStoredKeys(root))
            replaced += QString::fromStdString(key);
    for (const QString& key : replaced)
        if (IsOwn(key))
            keys.remove(key);
        else
            GetRegistryStore(root).DeleteTree(DMRegistry::defaultBasePath + GetTopKey(key).toStdString());
    for (auto key = keys.begin(); key != keys.end(); ++key) {
        RequireDone(GetRegistryStore(root).CreateKey(DMRegistry::defaultBasePath + key.key().toStdString()));
        if (!key.value().isObject())
            throw std::runtime_error("The file has a value that no setting can have.");
        const QJsonObject values = key.value().toObject();
        for (auto value = values.begin(); value != values.end(); ++value) {
            const SettingValue setting = FromJson(value.value());
            RequireUsable(key.key().toStdString(), value.key().toStdString(), setting);
            Store(root, key.key().toStdString(), value.key().toStdString(), setting);
        }
    }
    RequireDone(transaction.Commit());
}
