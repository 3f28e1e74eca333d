#pragma once

#include <memory>
#include <string>
#include <vector>

// Base of the model objects that are known by a name and kept in the settings. An object counts the references that
// others hold to it, so that its owner can refuse to remove it; it is never deleted by its count.
class DMNamedObject {
public:
    explicit DMNamedObject(std::string name = {});
    // The copy begins with the use count of the original.
    DMNamedObject(const DMNamedObject& other);
    // Takes over name, read-only flag and references; key and use count stay.
    DMNamedObject& operator=(const DMNamedObject& other);
    virtual ~DMNamedObject();

    virtual std::string GetDescription() const { return {}; } // of this object, for people
    virtual std::string GetTypeName() const { return {}; }    // of its kind, for people

    const std::string& GetName() const { return name; }
    void SetName(std::string newName) { name = std::move(newName); }
    bool HasName(std::string_view text) const { return name == text; }

    bool IsReadOnly() const { return readOnly; }
    void SetReadOnly(bool value) { readOnly = value; }

    // Where in the settings the object was last saved or loaded; pointers to it are stored as this text.
    const std::string& GetPersistentKey() const { return persistentKey; }
    bool HasPersistentKey() const { return hasPersistentKey; }
    void SetPersistentKey(std::string key);

    void AddRef() { ++*useCount; }
    void Release() { --*useCount; }
    int GetUseCount() const { return *useCount; }

    // A target may be added more than once; null is ignored.
    void AddReference(DMNamedObject* target);
    void RemoveReference(const DMNamedObject* target);

private:
    // Holding the target's count keeps it valid when the target goes first, as it may while a document closes.
    struct Reference {
        const DMNamedObject* target;
        std::shared_ptr<int> useCount;
    };

    void AddReference(const Reference& reference);
    void ReleaseReferences();

    std::string name;
    std::string persistentKey;
    bool hasPersistentKey = false;
    bool readOnly = false;
    std::shared_ptr<int> useCount;
    std::vector<Reference> references;
};
