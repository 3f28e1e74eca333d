#pragma once

#include "LumedraInfrastructure/Errors/Log.h"

#include <string>
#include <string_view>

class DMDataset;

// Hides what lies outside its shape, as the collimators of the machine did.
class DMShutter {
public:
    virtual ~DMShutter() = default;

    // Reads the shutter when the Shutter Shape names its kind. Without all its attributes it is logged and not used.
    bool Initialize(const std::string& shape, const DMDataset& dataset); // whether it is enabled now
    bool IsEnabled() const { return enabled; }

    virtual bool IsInside(int column, int row) const = 0;

protected:
    DMShutter(std::string_view kind, LogLevel failureLevel) : kind(kind), failureLevel(failureLevel) {}

private:
    virtual void Read(const DMDataset& dataset) = 0; // throws DMException when something is missing

    std::string_view kind;
    LogLevel failureLevel;
    bool enabled = false;
};
