#include "LumedraInfrastructure/Settings/DMSetting.h"

#include "Platform/Settings/RegistryTree.h"

namespace {

// As the registry compares names.
bool EqualsInAnyCase(std::string_view left, std::string_view right) {
    const platform::RegistryNameLess less;
    return !less(left, right) && !less(right, left);
}

} // namespace

DMSetting& DMSetting::operator=(const DMSetting& other) {
    name = other.name;
    return *this;
}

int DMSetting::AddChild(std::unique_ptr<DMSetting> child) {
    if (!child)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid setting pointer.\n");
    if (FindChild(child->GetName(), true))
        throw DMException(DMBasicErrorCode::OBJECT_INVALID,
                          "Setting has duplicate name: '" + child->GetName() + "'.\n");
    return children.Add(std::move(child));
}

DMSetting* DMSetting::GetChild(int index) const {
    return children.IsValidIndex(index) ? children[index] : nullptr;
}

DMSetting* DMSetting::FindChild(std::string_view childName, bool caseInsensitive) const {
    for (const auto& child : children)
        if (caseInsensitive ? EqualsInAnyCase(child->GetName(), childName) : child->GetName() == childName)
            return child.get();
    return nullptr;
}
