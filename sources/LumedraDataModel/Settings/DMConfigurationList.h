#pragma once

#include "LumedraDataModel/Settings/FindByName.h"
#include "Platform/Settings/RegistryTree.h"

#include <string>
#include <vector>

// A list of objects that the user configures and knows by their names.
template <class T>
class DMConfigurationList : public DMVectorManager<T> {
public:
    std::vector<std::string> GetNames() const { return ::GetNames(*this); }

protected:
    // The object takes the values. One that is not in the list is new: a copy of it enters the list.
    void Update(const T& object, const T& values) {
        const auto found = std::ranges::find(*this, &object, &std::unique_ptr<T>::get);
        T& entry = found == this->end() ? *(*this)[this->Add(std::make_unique<T>(object))] : **found;
        entry = values;
    }

    // The order in which lists come back that are stored by names.
    void SortByNames() {
        this->Sort(
            [](const T& one, const T& other) { return platform::RegistryNameLess()(one.GetName(), other.GetName()); });
    }
};
