#pragma once

#include "LumedraInfrastructure/Values/DMVectorManager.h"

#include <string>
#include <string_view>
#include <vector>

// The first object of this name, exactly; null when there is none.
template <class Object>
Object* FindByName(const DMVectorManager<Object>& list, std::string_view name) {
    const auto found = std::ranges::find_if(list, [=](const auto& object) { return object->HasName(name); });
    return found != list.end() ? found->get() : nullptr;
}

template <class Object>
std::vector<std::string> GetNames(const DMVectorManager<Object>& list, const Object* except = nullptr) {
    std::vector<std::string> names;
    for (const auto& object : list)
        if (object.get() != except)
            names.push_back(object->GetName());
    return names;
}

// The names that this object must not have.
template <class Object>
std::vector<std::string> GetOtherNames(const DMVectorManager<Object>& list, const Object& object) {
    return GetNames(list, &object);
}
