#include "StudyDataModel/WorkList/DMCurrentNewNamedObject.h"

bool DMCurrentNewNamedObject::ApplyTo(DMManager& manager) {
    if (!newObject)
        return !currentObject || manager.RemoveManagedObject(currentObject);
    if (!currentObject) {
        manager.AddManagedObject(std::move(newObject));
        return true;
    }
    const auto changed = std::move(newObject);
    return manager.CopyItem(*changed, *currentObject);
}
