#include "WorklistViewer/QualityControl/Actions/DMQCActionEditExpert.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlConfiguration.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <algorithm>

namespace {

// What is not offered stays as it was, also when a study goes to somebody else. And two studies of a day are told apart
// by their times.
constexpr std::uint32_t indispensableTags[] = {
    tag::PatientID, tag::PatientName, tag::PatientSex,      tag::PatientBirthDate,
    tag::StudyDate, tag::StudyTime,   tag::AccessionNumber, tag::ReferringPhysicianName};

std::vector<std::uint32_t> GetOfferedTags() {
    std::vector<std::uint32_t> tags = GetQualityControlConfiguration().tags;
    auto place = tags.begin();
    for (const auto tag : indispensableTags) {
        const auto configured = std::ranges::find(tags, tag);
        place = std::next(configured != tags.end() ? configured : tags.insert(place, tag));
    }
    return tags;
}

} // namespace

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
    Definitions definitions;
    for (const auto tag : GetOfferedTags()) {
        const auto tagLevel = model.FindLevelOfTag(tag);
        if (!tagLevel)
            throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Dicom tag was not found in the PACS meta-model.\n");
        const bool differsByStudy = DMPACSMetaModel::DiffersByStudy(tag) && GetLevel() == level::Patient;
        if (*tagLevel >= GetLevel() && !differsByStudy)
            definitions.push_back(model.FindTagDefinition(tag));
    }
    SetEditableAttributes(definitions);
}
