#pragma once

#include "LumedraInfrastructure/Errors/DMException.h"

#include <algorithm>
#include <memory>
#include <vector>

// A list that owns its objects and deletes them. It holds no null and no object twice; names are not compared.
template <class T>
class DMVectorManager {
public:
    DMVectorManager() = default;
    DMVectorManager(DMVectorManager&&) = default;
    DMVectorManager& operator=(DMVectorManager&&) = default;
    virtual ~DMVectorManager() = default;

    // Returns the index of the new element.
    int Add(std::unique_ptr<T> object) {
        if (!object)
            throw DMException(DMBasicErrorCode::POINTER_INVALID, "Input parameter is 0.\n");
        if (!IsAbsent(object.get())) {
            static_cast<void>(object.release()); // it has its owner here
            throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Object already added.\n");
        }
        elements.push_back(std::move(object));
        return GetCount() - 1;
    }

    // Deletes the object; later elements move up.
    void Remove(const T* object) {
        if (!object)
            throw DMException(DMBasicErrorCode::POINTER_INVALID, "Input parameter is 0.\n");
        const auto found = Find(object);
        if (found == elements.end())
            throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Object is not part of the vector manager.\n");
        elements.erase(found);
    }

    void RemoveAll() { elements.clear(); }

    template <class Less>
    void Sort(Less isLess) {
        std::ranges::stable_sort(elements, [&](const auto& one, const auto& other) { return isLess(*one, *other); });
    }

    int GetCount() const { return static_cast<int>(elements.size()); }
    bool IsValidIndex(int index) const { return index >= 0 && index < GetCount(); }
    bool IsAbsent(const T* object) const { return Find(object) == elements.end(); }

    T* operator[](int index) const {
        if (!IsValidIndex(index))
            throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Index is out of range.\n");
        return elements[static_cast<std::size_t>(index)].get();
    }

    // The elements in order, as const std::unique_ptr<T>&.
    auto begin() const { return elements.begin(); }
    auto end() const { return elements.end(); }

private:
    auto Find(const T* object) const { return std::ranges::find(elements, object, &std::unique_ptr<T>::get); }

    std::vector<std::unique_ptr<T>> elements;
};
