#pragma once

#include "Platform/Windows/WeakPointer.h"

#include <string>
#include <string_view>

// Base of the model objects that are known by a name and kept in the settings. Their owners alone decide how long they
// live: whoever refers to one that belongs to another holds a weak pointer.
class DMNamedObject : public platform::WeakTarget {
public:
    explicit DMNamedObject(std::string name = {}) : name(std::move(name)) {}
    DMNamedObject(const DMNamedObject&) = default;
    DMNamedObject& operator=(const DMNamedObject& other) { // the key stays: the object is stored where it was
        name = other.name;
        readOnly = other.readOnly;
        return *this;
    }
    virtual ~DMNamedObject() = default;

    virtual std::string GetDescription() const { return {}; } // for people

    const std::string& GetName() const { return name; }
    void SetName(std::string newName) { name = std::move(newName); }
    bool HasName(std::string_view text) const { return name == text; }

    bool IsReadOnly() const { return readOnly; }
    void SetReadOnly(bool value) { readOnly = value; }

    // Where in the settings the object was last saved or loaded; pointers to it are stored as this text.
    const std::string& GetPersistentKey() const { return persistentKey; }
    void SetPersistentKey(std::string key) { persistentKey = std::move(key); }

private:
    std::string name;
    std::string persistentKey;
    bool readOnly = false;
};
