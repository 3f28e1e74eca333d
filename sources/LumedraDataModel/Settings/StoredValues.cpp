#include "LumedraDataModel/Settings/StoredValues.h"

#include "LumedraInfrastructure/Settings/DMRegistry.h"

StoredValues ReadStoredValues(platform::RegistryRoot root, const std::string& key) {
    auto& store = GetRegistryStore(root);
    const platform::RegistryReading reading(store);
    const std::string path = DMRegistry::defaultBasePath + key;
    StoredValues values;
    for (const std::string& name : store.ValueNames(path))
        store.Read(path, name, values[key + '\\' + name]);
    for (const std::string& name : store.SubKeys(path))
        values.merge(ReadStoredValues(root, key + '\\' + name));
    return values;
}
