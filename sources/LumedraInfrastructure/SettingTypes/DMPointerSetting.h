#pragma once

#include "LumedraInfrastructure/Settings/DMValueSetting.h"
#include "LumedraInfrastructure/Values/DMNamedObject.h"

// Names another object, which the setting does not own. It is stored as the persistent key of that object.
class DMPointerSetting : public DMValueSetting<DMNamedObject*> {
public:
    using DMValueSetting::DMValueSetting;
};
