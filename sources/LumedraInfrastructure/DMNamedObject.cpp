#include "LumedraInfrastructure/DMNamedObject.h"

DMNamedObject::DMNamedObject(std::string name) : name(std::move(name)), useCount(std::make_shared<int>(0)) {}

DMNamedObject::DMNamedObject(const DMNamedObject& other)
    : name(other.name),
      persistentKey(other.persistentKey),
      hasPersistentKey(other.hasPersistentKey),
      readOnly(other.readOnly),
      useCount(std::make_shared<int>(other.GetUseCount())) {
    for (const auto& reference : other.references)
        AddReference(reference);
}

DMNamedObject& DMNamedObject::operator=(const DMNamedObject& other) {
    if (this == &other)
        return *this;
    name = other.name;
    readOnly = other.readOnly;
    ReleaseReferences();
    for (const auto& reference : other.references)
        AddReference(reference);
    return *this;
}

DMNamedObject::~DMNamedObject() {
    ReleaseReferences();
}

void DMNamedObject::SetPersistentKey(std::string key) {
    persistentKey = std::move(key);
    hasPersistentKey = true;
}

void DMNamedObject::AddReference(DMNamedObject* target) {
    if (target)
        AddReference({target, target->useCount});
}

void DMNamedObject::RemoveReference(const DMNamedObject* target) {
    const auto found = std::ranges::find(references, target, &Reference::target);
    if (found == references.end())
        return;
    --*found->useCount;
    references.erase(found);
}

void DMNamedObject::AddReference(const Reference& reference) {
    references.push_back(reference);
    ++*reference.useCount;
}

void DMNamedObject::ReleaseReferences() {
    for (const auto& reference : references)
        --*reference.useCount;
    references.clear();
}
