#include "StudyDataModel/Looks/DMWindowLevelManager.h"

#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"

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
