#include "StudyDataModel/WorkList/DMManager.h"

#include "LumedraInfrastructure/Errors/DMException.h"

void DMManager::AddManagedObject(std::unique_ptr<DMNamedObject> object) {
    if (!object)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Input parameter is 0.\n");
    m_vManagedObjects.push_back(std::move(object));
}

bool DMManager::RemoveManagedObject(const DMNamedObject* object) {
    const auto found = std::ranges::find(m_vManagedObjects, object, &std::unique_ptr<DMNamedObject>::get);
    if (found == m_vManagedObjects.end() || IsInUse(*object))
        return false;
    m_vManagedObjects.erase(found);
    return true;
}

DMNamedObject* DMManager::FindByName(std::string_view name) const {
    const auto found =
        std::ranges::find_if(m_vManagedObjects, [=](const auto& object) { return object->HasName(name); });
    return found == m_vManagedObjects.end() ? nullptr : found->get();
}
