#include "LumedraSettings/NamedSettings.h"
#include "LumedraSettings/SettingsFile.h"
#include "LumedraSettings/StoredSettings.h"
#include "Platform/System/SingleInstance.h"

#include <QDate>
#include <QFile>
#include <QSaveFile>
#include <QTemporaryFile>

#include <filesystem>
#include <iostream>
#include <memory>

using platform::RegistryRoot;

namespace {

constexpr const char* usage =
    R"(Settings of the Lumedra workstation, which reads most of them only when it starts.

  lumedra-settings list                 those without a dialog: their values and what they do
  lumedra-settings get NAME
  lumedra-settings set NAME VALUE
  lumedra-settings reset NAME           back to the default
  lumedra-settings export WHOSE FILE    all settings, also those of dialogs
  lumedra-settings import WHOSE FILE    puts them into the place of the present ones

WHOSE is "user" or "machine". Those of the machine count for all its users, and only
administrators may change them.
)";

using Arguments = std::span<const std::string>;

const char* TellWhom(SettingDefinition::Owner owner) {
    using enum SettingDefinition::Owner;
    return owner == User ? "" : owner == Machine ? " For all users." : " For all users, if an administrator sets it.";
}

void List(Arguments) {
    for (const NamedSetting& setting : GetNamedSettings()) {
        const SettingDefinition& definition = *setting.definition;
        std::string value = ReadSetting(setting), initial = definition.initial;
        const bool isChanged = value != initial;
        if (definition.isSecret)
            value = initial = "(not shown)";
        std::cout << GetName(setting) << (value.empty() ? "" : " = " + value) << '\n';
        const bool isElement = setting.key != definition.key || setting.name != definition.name;
        if (!isElement)
            std::cout << "    " << definition.purpose << TellWhom(definition.owner)
                      << (isChanged ? " Default: " + (initial.empty() ? "none" : initial) : "") << '\n';
    }
}

void Get(Arguments arguments) {
    std::cout << ReadSetting(FindSetting(arguments[0])) << '\n';
}

void Set(Arguments arguments) {
    ChangeSetting(FindSetting(arguments[0]), arguments[1]);
}

void Reset(Arguments arguments) {
    ResetSetting(FindSetting(arguments[0]));
}

RegistryRoot GetRoot(const std::string& whose) {
    if (whose != "user" && whose != "machine")
        throw std::runtime_error("Whose settings: \"user\" or \"machine\"?");
    return whose == "user" ? RegistryRoot::CurrentUser : RegistryRoot::LocalMachine;
}

void Export(Arguments arguments) {
    const std::string text = ExportSettings(GetRoot(arguments[0]));
    if (std::filesystem::exists(arguments[1]))
        throw std::runtime_error(arguments[1] + " exists already.");
    QSaveFile file(QString::fromStdString(arguments[1]));
    // Passwords of other systems are among them.
    if (!file.open(QFile::WriteOnly) || !file.setPermissions(QFile::ReadOwner | QFile::WriteOwner) ||
        file.write(text.data(), static_cast<qint64>(text.size())) < 0 || !file.commit())
        throw std::runtime_error(arguments[1] + ": " + file.errorString().toStdString());
}

// An import takes the place of what a user has set up for himself. Empty when there is nothing yet.
std::unique_ptr<QTemporaryFile> WriteFormerSettings(RegistryRoot root) {
    if (GetStoredKeys(root).empty())
        return nullptr;
    const auto folder = std::filesystem::path(platform::RegistryStore::Of(root).GetFile()).parent_path();
    const QString day = QDate::currentDate().toString("yyyy-MM-dd");
    auto file = std::make_unique<QTemporaryFile>(QString::fromStdString((folder / "settings-before-import-").string()) +
                                                 day + "-XXXXXX.json");
    const std::string text = ExportSettings(root, true);
    if (!file->open() || file->write(text.data(), static_cast<qint64>(text.size())) < 0 || !file->flush())
        throw std::runtime_error("The present settings cannot be kept: " + file->errorString().toStdString());
    return file;
}

void Import(Arguments arguments) {
    QFile file(QString::fromStdString(arguments[1]));
    if (!file.open(QFile::ReadOnly))
        throw std::runtime_error(arguments[1] + ": " + file.errorString().toStdString());
    const RegistryRoot root = GetRoot(arguments[0]);
    if (root == RegistryRoot::CurrentUser && !platform::SingleInstance().IsFirst())
        throw std::runtime_error("Lumedra is running, and would save its own settings over these. End it first.");
    const auto former = WriteFormerSettings(root);
    ImportSettings(root, file.readAll().toStdString());
    if (!former)
        return;
    former->setAutoRemove(false);
    std::cout << "The former settings are in " << former->fileName().toStdString()
              << ". To go back, import that file.\n";
}

constexpr struct {
    const char* name;
    std::size_t argumentCount;
    void (*run)(Arguments arguments);
} commands[] = {{"list", 0, List},   {"get", 1, Get},       {"set", 2, Set},
                {"reset", 1, Reset}, {"export", 2, Export}, {"import", 2, Import}};

} // namespace

int main(int argc, char** argv) {
    platform::NameRuntimeFolder();
    const std::vector<std::string> words(argv + 1, argv + argc);
    const auto command = std::ranges::find_if(commands, [&](const auto& candidate) {
        return !words.empty() && words[0] == candidate.name && words.size() == candidate.argumentCount + 1;
    });
    if (command == std::end(commands)) {
        const bool isAsked = words == std::vector<std::string>{"--help"};
        (isAsked ? std::cout : std::cerr) << usage;
        return isAsked ? 0 : 2;
    }
    try {
        command->run(std::span(words).subspan(1));
        return 0;
    } catch (const std::exception& exception) {
        std::cerr << exception.what() << '\n';
        return 1;
    }
}
