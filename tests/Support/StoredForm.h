#pragma once

#include "Platform/Settings/RegistryStore.h"

#include <map>
#include <string>

namespace test {

// What the registry holds below a key of the settings: "key|name" to "type:data". The keys are told from the given one,
// and the NUL behind each text of a list shows as a comma.
std::map<std::string, std::string> StoredForm(const std::string& subKey,
                                              platform::RegistryRoot root = platform::RegistryRoot::CurrentUser);

// Forgets all settings of this process, the machine's too.
void ClearSettings();

} // namespace test
