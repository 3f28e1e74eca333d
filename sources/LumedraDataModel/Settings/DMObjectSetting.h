#pragma once

#include "LumedraInfrastructure/Settings/DMComplexSetting.h"

#include <vector>

// Base of the settings whose objects are all of one class.
template <class Object>
class DMObjectSetting : public DMComplexSetting {
public:
    DMObjectSetting(std::string name, DMNamedObject* object)
        : DMComplexSetting(std::move(name), object), object(dynamic_cast<Object&>(*object)) {}

protected:
    Object& object;
};

// Base of those whose objects hold a list of others: Elements, with settings of the class ElementSetting.
template <class Object, class Element, class ElementSetting>
class DMObjectWithListSetting : public DMObjectSetting<Object> {
public:
    using DMObjectSetting<Object>::DMObjectSetting;

    std::unique_ptr<DMComplexSetting> CreateElementSetting(const std::string& name, DMNamedObject* element) override {
        return std::make_unique<ElementSetting>(name, element);
    }
    DMNamedObject* GetElement(const std::string&, int index) override {
        return &GetElements()[static_cast<std::size_t>(index)];
    }
    int GetElementCount(const std::string&) override { return static_cast<int>(GetElements().size()); }
    void SetElementCount(const std::string&, int count) override {
        GetElements().resize(static_cast<std::size_t>(count), MakeElement());
    }

protected:
    virtual std::vector<Element>& GetElements() = 0;
    virtual Element MakeElement() const = 0; // as it is before anything has been loaded
};
