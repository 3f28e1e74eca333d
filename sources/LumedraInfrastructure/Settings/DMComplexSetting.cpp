#include "LumedraInfrastructure/Settings/DMComplexSetting.h"

#include "LumedraInfrastructure/SettingTypes/DMBooleanSetting.h"
#include "LumedraInfrastructure/SettingTypes/DMDWORDSetting.h"
#include "LumedraInfrastructure/SettingTypes/DMFloatSetting.h"
#include "LumedraInfrastructure/SettingTypes/DMPointerSetting.h"
#include "LumedraInfrastructure/SettingTypes/DMRectSetting.h"
#include "LumedraInfrastructure/SettingTypes/DMStringSetting.h"
#include "LumedraInfrastructure/SettingTypes/DMStringVectorSetting.h"
#include "LumedraInfrastructure/SettingTypes/DMVectorSetting.h"

std::unique_ptr<DMComplexSetting> DMComplexSetting::CreateElementSetting(const std::string&, DMNamedObject*) {
    return nullptr;
}

DMNamedObject* DMComplexSetting::GetElement(const std::string&, int) {
    return nullptr;
}

int DMComplexSetting::GetElementCount(const std::string&) {
    return 0;
}

void DMComplexSetting::SetElementCount(const std::string&, int) {}

void DMComplexSetting::Exchange(Mode newMode) {
    mode = newMode;
    ExchangeMembers();
    if (!boundObject)
        return;
    std::string name = boundObject->GetName();
    ExchangeString(name, "Name");
    boundObject->SetName(std::move(name));
    bool isReadOnly = boundObject->IsReadOnly();
    ExchangeBool(isReadOnly, "ReadOnly");
    boundObject->SetReadOnly(isReadOnly);
}

template <class Setting>
Setting& DMComplexSetting::GetMember(const std::string& name) const {
    if (auto* child = FindChild<Setting>(name))
        return *child;
    throw DMException(DMBasicErrorCode::OBJECT_NOT_INITIALISED, "Setting has no member '" + name + "'.\n");
}

template <class Setting, class Member>
void DMComplexSetting::ExchangeValue(Member& member, const std::string& name) {
    using Value = std::remove_cvref_t<decltype(std::declval<Setting>().GetValue())>;
    switch (mode) {
    case Mode::Declare:
        AddChild(std::make_unique<Setting>(name));
        break;
    case Mode::WriteToObject:
        member = static_cast<Member>(GetMember<Setting>(name).GetValue());
        break;
    case Mode::ReadFromObject:
        GetMember<Setting>(name).SetValue(static_cast<Value>(member));
        break;
    }
}

void DMComplexSetting::ExchangeBool(bool& member, const std::string& name) {
    ExchangeValue<DMBooleanSetting>(member, name);
}

void DMComplexSetting::ExchangeInt(std::int32_t& member, const std::string& name) {
    ExchangeValue<DMDWORDSetting>(member, name);
}

void DMComplexSetting::ExchangeInt(DWORD& member, const std::string& name) {
    ExchangeValue<DMDWORDSetting>(member, name);
}

void DMComplexSetting::ExchangeFloat(float& member, const std::string& name) {
    ExchangeValue<DMFloatSetting>(member, name);
}

void DMComplexSetting::ExchangeFloat(double& member, const std::string& name) {
    ExchangeValue<DMFloatSetting>(member, name);
}

void DMComplexSetting::ExchangeString(std::string& member, const std::string& name) {
    ExchangeValue<DMStringSetting>(member, name);
}

void DMComplexSetting::ExchangeStringVector(std::vector<std::string>& member, const std::string& name) {
    ExchangeValue<DMStringVectorSetting>(member, name);
}

void DMComplexSetting::ExchangeRect(RECT& member, const std::string& name) {
    ExchangeValue<DMRectSetting>(member, name);
}

DMNamedObject* DMComplexSetting::ExchangePointer(DMNamedObject* member, const std::string& name) {
    ExchangeValue<DMPointerSetting>(member, name);
    return member;
}

void DMComplexSetting::ExchangeObject(DMNamedObject* member, const std::string& name) {
    switch (mode) {
    case Mode::Declare: {
        const int index = AddChild(CreateElementSetting(name, member));
        static_cast<DMComplexSetting*>(GetChild(index))->DeclareMembers();
        break;
    }
    case Mode::WriteToObject:
        GetMember<DMComplexSetting>(name).WriteToObject();
        break;
    case Mode::ReadFromObject:
        GetMember<DMComplexSetting>(name).ReadFromObject();
        break;
    }
}

void DMComplexSetting::ExchangeVector(const std::string& name) {
    if (mode == Mode::Declare) {
        AddChild(std::make_unique<DMVectorSetting>(name));
        return;
    }
    auto& elements = GetMember<DMVectorSetting>(name).elements;
    if (mode == Mode::WriteToObject) {
        for (const auto& element : elements)
            element->WriteToObject();
        return;
    }
    for (int index = 0; index < GetElementCount(name); ++index) {
        auto* element = elements[elements.Add(CreateElementSetting(name, GetElement(name, index)))];
        element->DeclareMembers();
        element->ReadFromObject();
    }
}
