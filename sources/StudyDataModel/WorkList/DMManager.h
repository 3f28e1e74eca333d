#pragma once

#include "LumedraInfrastructure/Values/DMNamedObject.h"

#include <memory>
#include <string_view>
#include <vector>

// A list of named objects that the user edits, whatever they are. It owns them.
class DMManager : public DMNamedObject {
public:
    using ManagedObjects = std::vector<std::unique_ptr<DMNamedObject>>;

    // The target takes the values of the source; false when one of them is not of the manager's kind.
    virtual bool CopyItem(const DMNamedObject& source, DMNamedObject& target) const = 0;

    void AddManagedObject(std::unique_ptr<DMNamedObject> object);
    // Deletes the object. False when it is not in the list, or still in use: then it stays.
    bool RemoveManagedObject(const DMNamedObject* object);
    DMNamedObject* FindByName(std::string_view name) const; // exactly; null when there is none

    const ManagedObjects& GetManagedObjects() const { return m_vManagedObjects; }
    ManagedObjects& GetManagedObjects() { return m_vManagedObjects; }

protected:
    virtual bool IsInUse(const DMNamedObject& object) const = 0;

private:
    ManagedObjects m_vManagedObjects;
};
