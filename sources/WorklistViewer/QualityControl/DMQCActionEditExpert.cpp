#include "WorklistViewer/QualityControl/DMQCActionEditExpert.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlConfiguration.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <algorithm>

DMQCActionEditExpert::DMQCActionEditExpert(const std::string& description, const DMArchiveLocation& location,
                                           DMImage& image, int level)
    : DMQCActionEdit(description, location, image, level) {
    needsExpert = level != level::Patient;
    OfferConfiguredAttributes();
}

DMQCActionEditExpert::DMQCActionEditExpert(const std::string& description, const DMArchiveLocation& location,
                                           const Images& images)
    : DMQCActionEdit(description, location, images) {
    needsExpert = true;
    OfferConfiguredAttributes();
}

void DMQCActionEditExpert::OfferConfiguredAttributes() {
    const auto& model = DMPACSMetaModel::GetInstance();
    auto tags = GetQualityControlConfiguration().tags;
    const auto date = std::ranges::find(tags, tag::StudyDate);
    if (date != tags.end() && std::ranges::find(tags, tag::StudyTime) == tags.end())
        tags.insert(date + 1, tag::StudyTime); // two studies of one day are told apart by it
    Definitions definitions;
    for (const auto tag : tags) {
        const auto tagLevel = model.FindLevelOfTag(tag);
        if (!tagLevel)
            throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Dicom tag was not found in the PACS meta-model.\n");
        const bool differsByStudy = DMPACSMetaModel::DiffersByStudy(tag) && GetLevel() == level::Patient;
        if (*tagLevel >= GetLevel() && !differsByStudy)
            definitions.push_back(model.FindTagDefinition(tag));
    }
    SetEditableAttributes(definitions);
}
