#pragma once

#include "Platform/Settings/RegistryStore.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace platform {

// Orders names without regard to case.
struct RegistryNameLess {
    using is_transparent = void;
    bool operator()(std::string_view left, std::string_view right) const;
};

bool IsWellFormed(const RegistryValue& value);

// The keys and values of one registry root. Copies are cheap: they share every key until one of them changes it.
class RegistryTree {
public:
    struct Key {
        std::map<std::string, std::shared_ptr<Key>, RegistryNameLess> keys;
        std::map<std::string, RegistryValue, RegistryNameLess> values;
    };

    const Key& Root() const { return *root; }
    const Key* Find(std::string_view path) const;

    Key* Edit(std::string_view path);   // null when there is no such key
    Key& Create(std::string_view path); // with all keys above it
    bool Remove(std::string_view path); // the key and everything below it

private:
    std::shared_ptr<Key> root = std::make_shared<Key>();
};

} // namespace platform
