#pragma once

#include "WorklistViewer/QualityControl/Actions/DMQCAction.h"

// Deletes images from the archive, one after the other, and looks whether they have gone.
class DMQCActionDelete : public DMQCAction {
public:
    DMQCActionDelete(const std::string& description, const DMArchiveLocation& location, DMImage& image, int level);
    DMQCActionDelete(const std::string& description, const DMArchiveLocation& location, const Images& images);

    bool IsValid() const override { return !sources.empty(); }
    int GetTransactionCount() const override { return static_cast<int>(sources.size()); }
    void SetHint(int targetLevel, bool newPatient) override;

private:
    void RunTransaction() override;
    void DropTransactions() override { sources.clear(); }
    std::string DeleteImage(DMImage& image); // answers why the archive refuses it
};
