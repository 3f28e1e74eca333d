#pragma once

#include "StudyDataModel/WorkList/DMManager.h"

#include <memory>

// An object of a manager whose list is being edited, with the copy that takes the changes. Without a current object the
// user added it, without a new one he deleted it.
class DMCurrentNewNamedObject {
public:
    // Makes the changes real. False when a deleted object is still in use: it stays.
    bool ApplyTo(DMManager& manager);

    DMNamedObject* currentObject = nullptr; // belongs to the manager
    std::unique_ptr<DMNamedObject> newObject;
};
