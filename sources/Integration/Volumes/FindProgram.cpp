#include "Integration/Volumes/FindProgram.h"

#include "Platform/System/Process.h"

std::optional<std::string> FindProgram(const std::string& configured) {
    for (const std::string& name : {configured, configured + ".exe"})
        if (platform::HasProgram(name))
            return name;
    return std::nullopt;
}
