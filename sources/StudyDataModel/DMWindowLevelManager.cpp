#include "StudyDataModel/DMWindowLevelManager.h"

#include "Platform/StringTable.h"
#include "Platform/TextIds.h"
#include "StudyDataModel/DMHangingProtocolManager.h"

std::string DMWindowLevelManager::GetTypeName() const {
    return platform::LoadString(text::WindowLevelManager);
}

std::string DMWindowLevelManager::GetItemTypeName() const {
    return platform::LoadString(text::WindowLevel);
}

std::unique_ptr<DMNamedObject> DMWindowLevelManager::CreateItem() const {
    return std::make_unique<DMWindowLevel>(16, 16);
}

bool DMWindowLevelManager::CopyItem(const DMNamedObject& source, DMNamedObject& target) const {
    const auto* from = dynamic_cast<const DMWindowLevel*>(&source);
    auto* to = dynamic_cast<DMWindowLevel*>(&target);
    if (from && to)
        *to = *from;
    return from && to;
}

bool DMWindowLevelManager::IsInUse(const DMNamedObject& object) const {
    return !hangingProtocols.FindUsers(object).empty();
}
