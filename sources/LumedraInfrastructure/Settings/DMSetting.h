#pragma once

#include "LumedraInfrastructure/Values/DMVectorManager.h"

#include <memory>
#include <string>
#include <string_view>

// A node of a setting tree: a name and the settings below it. Configuration objects are turned into such trees to be
// stored, and are made from them again. Names become names in the registry, so they belong to the stored form.
class DMSetting {
public:
    explicit DMSetting(std::string name = {}) : name(std::move(name)) {}
    // A copy has the name, but no children.
    DMSetting(const DMSetting& other) : name(other.name) {}
    DMSetting& operator=(const DMSetting& other);
    virtual ~DMSetting() = default;

    // For settings that store themselves; false when this one does not.
    virtual bool Load() { return false; }
    [[nodiscard]] virtual bool Save() { return false; }
    virtual void SetDefaults() {}

    const std::string& GetName() const { return name; }

    // Returns the index. Two children must not have the same name, whatever its case.
    int AddChild(std::unique_ptr<DMSetting> child);
    void RemoveChild(const DMSetting* child) { children.Remove(child); }
    int GetChildCount() const { return children.GetCount(); }
    DMSetting* GetChild(int index) const; // null when there is none
    DMSetting* FindChild(std::string_view childName, bool caseInsensitive) const;

    // The child of this name, in any case, when it is of this class; else null.
    template <class Setting>
    Setting* FindChild(std::string_view childName) const {
        return dynamic_cast<Setting*>(FindChild(childName, true));
    }

private:
    std::string name;
    DMVectorManager<DMSetting> children;
};
