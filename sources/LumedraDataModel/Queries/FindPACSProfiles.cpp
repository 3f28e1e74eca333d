#include "LumedraDataModel/Queries/FindPACSProfiles.h"

#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"

PACSProfiles FindPACSProfiles(const DMPACSProfileManager& manager,
                              const std::function<bool(const DMPACSProfile&)>& condition) {
    PACSProfiles found;
    for (const auto& profile : manager.GetProfiles())
        if (condition(*profile))
            found.push_back(profile.get());
    return found;
}

std::string ListNames(const PACSProfiles& profiles) {
    std::string text;
    for (const auto* profile : profiles)
        text += "\t'" + profile->GetName() + "'\n";
    return text;
}
