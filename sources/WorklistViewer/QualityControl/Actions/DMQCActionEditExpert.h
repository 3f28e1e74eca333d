#pragma once

#include "WorklistViewer/QualityControl/Actions/DMQCActionEdit.h"

// Edits the attributes that are configured for quality control and belong to the action's level or one above. Only
// patients may be edited by everybody.
class DMQCActionEditExpert : public DMQCActionEdit {
public:
    DMQCActionEditExpert(const std::string& description, const DMArchiveLocation& location, DMImage& image, int level);
    DMQCActionEditExpert(const std::string& description, const DMArchiveLocation& location, const Images& images);

private:
    void OfferConfiguredAttributes();
};
