#pragma once

#include "LumedraInfrastructure/Settings/DMSetting.h"
#include "LumedraInfrastructure/Values/DMNamedObject.h"
#include "Platform/System/Types.h"

#include <concepts>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

struct RECT;

// A setting that stands for an object: its children are the object's members. A subclass names the members once, in
// ExchangeMembers, and so declares the children, fills them from the object and fills the object from them.
//
// Saving: DeclareMembers, ReadFromObject. Loading: DeclareMembers, the registry fills the children, WriteToObject.
class DMComplexSetting : public DMSetting {
public:
    // Without an object the setting holds the members itself, and neither name nor read-only flag are stored.
    DMComplexSetting(std::string name, DMNamedObject* boundObject)
        : DMSetting(std::move(name)), boundObject(boundObject) {}

    void DeclareMembers() { Exchange(Mode::Declare); } // once for each setting
    void WriteToObject() { Exchange(Mode::WriteToObject); }
    void ReadFromObject() { Exchange(Mode::ReadFromObject); }

    DMNamedObject* GetBoundObject() const { return boundObject; }

    // The object of a reference target learns where it is stored, so that pointer settings can name it.
    void SetReferenceTarget(bool value) { isReferenceTarget = value; }
    bool IsReferenceTarget() const { return isReferenceTarget; }

    // A new setting for an element of the list, or for the nested object, of this name.
    virtual std::unique_ptr<DMComplexSetting> CreateElementSetting(const std::string& name, DMNamedObject* element);

    // The object's list of this name. SetElementCount fills up with default objects.
    virtual DMNamedObject* GetElement(const std::string& vectorName, int index);
    virtual int GetElementCount(const std::string& vectorName);
    virtual void SetElementCount(const std::string& vectorName, int count);

protected:
    enum class Mode { Declare, WriteToObject, ReadFromObject };
    Mode GetMode() const { return mode; }

    // Calls one of the operations below for each member, always in the same order.
    virtual void ExchangeMembers() {}

    void ExchangeBool(bool& member, const std::string& name);
    void ExchangeInt(std::int32_t& member, const std::string& name);
    void ExchangeInt(DWORD& member, const std::string& name);
    void ExchangeFloat(float& member, const std::string& name);
    void ExchangeFloat(double& member, const std::string& name); // stored with the precision of a float
    void ExchangeString(std::string& member, const std::string& name);
    void ExchangeStringVector(std::vector<std::string>& member, const std::string& name);
    void ExchangeRect(RECT& member, const std::string& name);
    void ExchangeObject(DMNamedObject* member, const std::string& name);
    void ExchangeVector(const std::string& name);

    // Returns what the member is to point to.
    [[nodiscard]] DMNamedObject* ExchangePointer(DMNamedObject* member, const std::string& name);

    // The value of an enumeration is not checked when it is loaded.
    template <class Enumeration>
    requires std::is_enum_v<Enumeration>
    void ExchangeInt(Enumeration& member, const std::string& name) {
        auto number = static_cast<std::int32_t>(member);
        ExchangeInt(number, name);
        member = static_cast<Enumeration>(number);
    }

private:
    void Exchange(Mode newMode);

    template <class Setting, class Member>
    void ExchangeValue(Member& member, const std::string& name);
    template <class Setting>
    Setting& GetMember(const std::string& name) const;

    DMNamedObject* const boundObject;
    Mode mode = Mode::Declare;
    bool isReferenceTarget = false;
};
