#include "Platform/Settings/RegistryTree.h"

#include "Platform/System/Types.h"

#include <QAnyStringView>

#include <algorithm>
#include <ranges>
#include <vector>

namespace platform {

namespace {

bool IsAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char letter) { return static_cast<unsigned char>(letter) < 0x80; });
}

char ToLower(char letter) {
    return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
}

// The names along a path. Doubled backslashes and one at either end count for nothing.
std::vector<std::string_view> NamesOf(std::string_view path) {
    std::vector<std::string_view> names;
    while (!path.empty()) {
        const auto end = std::min(path.find('\\'), path.size());
        if (end > 0)
            names.push_back(path.substr(0, end));
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return names;
}

// Gives the holder a key of its own when other trees share the present one. Only keys that were reached from the root
// in this way may be changed.
RegistryTree::Key& Detach(std::shared_ptr<RegistryTree::Key>& key) {
    if (key.use_count() > 1)
        key = std::make_shared<RegistryTree::Key>(*key);
    return *key;
}

} // namespace

bool RegistryNameLess::operator()(std::string_view left, std::string_view right) const {
    if (IsAscii(left) && IsAscii(right))
        return std::ranges::lexicographical_compare(left, right, {}, ToLower, ToLower);
    return QAnyStringView::compare(QUtf8StringView(left.data(), static_cast<qsizetype>(left.size())),
                                   QUtf8StringView(right.data(), static_cast<qsizetype>(right.size())),
                                   Qt::CaseInsensitive) < 0;
}

bool IsWellFormed(const RegistryValue& value) {
    switch (value.type) {
    case RegistryType::Dword:
        return value.data.size() == sizeof(DWORD);
    case RegistryType::MultiString:
        return value.data.empty() || value.data.back() == '\0';
    case RegistryType::String:
    case RegistryType::Binary:
        return true;
    }
    return false;
}

const RegistryTree::Key* RegistryTree::Find(std::string_view path) const {
    const Key* key = root.get();
    for (const auto name : NamesOf(path)) {
        const auto next = key->keys.find(name);
        if (next == key->keys.end())
            return nullptr;
        key = next->second.get();
    }
    return key;
}

RegistryTree::Key* RegistryTree::Edit(std::string_view path) {
    return Find(path) ? &Create(path) : nullptr;
}

RegistryTree::Key& RegistryTree::Create(std::string_view path) {
    Key* key = &Detach(root);
    for (const auto name : NamesOf(path)) {
        auto next = key->keys.find(name);
        if (next == key->keys.end())
            next = key->keys.emplace(name, std::make_shared<Key>()).first;
        key = &Detach(next->second);
    }
    return *key;
}

bool RegistryTree::Remove(std::string_view path) {
    const auto names = NamesOf(path);
    if (names.empty() || !Find(path))
        return false;
    const std::string_view above(path.data(), names.back().data());
    Key& parent = Create(above);
    parent.keys.erase(parent.keys.find(names.back()));
    return true;
}

} // namespace platform
