#include "LumedraInfrastructure/SettingTypes/DMRegistryRect.h"

#include "LumedraInfrastructure/Values/Numbers.h"

bool DMRegistryRect::Write() {
    const auto& [left, top, right, bottom] = setting.GetValue();
    std::vector<std::string> edges;
    for (const LONG edge : {left, top, right, bottom})
        edges.push_back(std::to_string(edge));
    return WriteValue(edges);
}

bool DMRegistryRect::Read() {
    std::vector<std::string> edges;
    if (!ReadValue(edges))
        return false;
    if (edges.size() == 4)
        setting.SetValue(
            {LeadingInteger(edges[0]), LeadingInteger(edges[1]), LeadingInteger(edges[2]), LeadingInteger(edges[3])});
    return true;
}
