#pragma once

#include "LumedraInfrastructure/Settings/DMComplexSetting.h"

#include <string>
#include <vector>

class DMPointerSetting;
class DMVectorSetting;

// Stores whole setting trees in the user's part of the registry and loads them. Values become values, nested objects
// and elements of lists become sub-keys, pointers become the persistent key of their target. Used for one save or load.
class DMRegistryManager {
public:
    // Puts the tree of the setting's object in the place of what was stored under the key. False when the registry
    // refused it. Whatever goes wrong, an exception from the object included, the stored tree is then the old one.
    [[nodiscard]] bool Save(const std::string& key, DMComplexSetting& setting);

    // Fills the setting's object with what is stored under the key. What is missing or damaged becomes false, 0 or
    // empty, with a line in the log.
    void Load(const std::string& key, DMComplexSetting& setting);

    // Makes an object known that loaded pointers may name, besides the reference targets in the tree itself.
    void RegisterObject(DMNamedObject* object);
    DMNamedObject* FindObject(const std::string& persistentKey) const; // null when there is none

private:
    bool SaveChildren(const std::string& key, DMComplexSetting& node);
    bool SaveVector(const std::string& key, const DMVectorSetting& vector);
    void LoadChildren(const std::string& key, DMComplexSetting& node);
    void LoadVector(const std::string& key, DMComplexSetting& node, DMVectorSetting& vector);
    static int LoadCount(const std::string& key, const std::string& vectorName);
    void LoadPointer(const std::string& key, DMPointerSetting& pointer) const;
    void RegisterTarget(const std::string& key, const DMComplexSetting& node);
    void RestoreKeys();

    std::vector<DMNamedObject*> objects;
    std::vector<std::pair<DMNamedObject*, std::string>> formerKeys; // of the reference targets met
};
