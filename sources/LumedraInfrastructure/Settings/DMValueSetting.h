#pragma once

#include "LumedraInfrastructure/Settings/DMSetting.h"

// Base of the settings that hold one value.
template <class Value>
class DMValueSetting : public DMSetting {
public:
    explicit DMValueSetting(std::string name, Value value = {}) : DMSetting(std::move(name)), value(std::move(value)) {}

    const Value& GetValue() const { return value; }
    void SetValue(Value newValue) { value = std::move(newValue); }

protected:
    Value value;
};
