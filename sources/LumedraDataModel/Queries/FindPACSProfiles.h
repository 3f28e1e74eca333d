#pragma once

#include <functional>
#include <string>
#include <vector>

class DMPACSProfile;
class DMPACSProfileManager;

using PACSProfiles = std::vector<DMPACSProfile*>;

PACSProfiles FindPACSProfiles(const DMPACSProfileManager& manager,
                              const std::function<bool(const DMPACSProfile&)>& condition);

// The names in quotes, each on a line of its own, for a question to the user.
std::string ListNames(const PACSProfiles& profiles);
