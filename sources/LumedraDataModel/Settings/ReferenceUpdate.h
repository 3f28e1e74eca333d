#pragma once

#include "LumedraInfrastructure/Values/DMNamedObject.h"

#include <map>
#include <string>
#include <vector>

// Stored hanging protocols name overlay configurations and window levels by the keys under which these are stored, and
// the keys are places in a list. When the list is stored in another order, or without one of its former objects, the
// protocols must follow, or they would name another object.
//
// To be made before the objects get their new keys. Unless Commit is called, they get the former ones back.
class ReferenceUpdate {
public:
    ReferenceUpdate(std::string valueName, std::vector<DMNamedObject*> targets);
    ~ReferenceUpdate();
    ReferenceUpdate(const ReferenceUpdate&) = delete;
    ReferenceUpdate& operator=(const ReferenceUpdate&) = delete;

    void Store() const; // in the transaction that stores the list
    void Commit() { isCommitted = true; }

private:
    void StoreBelow(const std::string& path, const std::map<std::string, std::string>& newKeys) const;

    const std::string valueName;
    const std::vector<DMNamedObject*> targets;
    std::vector<std::string> formerKeys; // empty: not stored yet
    bool isCommitted = false;
};
