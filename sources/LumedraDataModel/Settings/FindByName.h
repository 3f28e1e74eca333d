#pragma once

#include "LumedraInfrastructure/DMVectorManager.h"

#include <string_view>

// The first object of this name, exactly; null when there is none.
template <class Object>
Object* FindByName(const DMVectorManager<Object>& list, std::string_view name) {
    const auto found = std::ranges::find_if(list, [=](const auto& object) { return object->HasName(name); });
    return found != list.end() ? found->get() : nullptr;
}
