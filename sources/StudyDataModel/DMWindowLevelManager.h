#pragma once

#include "StudyDataModel/DMManager.h"

// The presets of window centre and width.
class DMWindowLevelManager : public DMManager {
public:
    std::string GetTypeName() const override;
    std::string GetItemTypeName() const override;
    std::unique_ptr<DMNamedObject> CreateItem() const override;
    bool CopyItem(const DMNamedObject& source, DMNamedObject& target) const override;
};
