#include "StudyDataModel/Workflows/ImageIdentifiers.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"

namespace {

std::string FindValue(const DMImage& image, std::uint32_t tag) {
    return image.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
}

} // namespace

ImageIdentifiers::ImageIdentifiers(const DMImage& image)
    : sopClassUid(FindValue(image, tag::SOPClassUID)),
      sopInstanceUid(FindValue(image, tag::SOPInstanceUID)),
      seriesInstanceUid(FindValue(image, tag::SeriesInstanceUID)),
      studyInstanceUid(FindValue(image, tag::StudyInstanceUID)),
      patientId(FindValue(image, tag::PatientID)) {}

void ImageIdentifiers::CheckSopInstanceUid() const {
    if (sopInstanceUid.empty())
        ThrowMissingKey(tag::SOPInstanceUID);
}

void ImageIdentifiers::PutInto(DMDataset& request) const {
    CheckSopInstanceUid();
    request.SetValue(tag::SOPInstanceUID, sopInstanceUid);
    request.SetValue(tag::QueryRetrieveLevel, "IMAGE");
    request.SetValue(tag::SeriesInstanceUID, seriesInstanceUid);
    request.SetValue(tag::StudyInstanceUID, studyInstanceUid);
}

const DMImage& ToImage(const DMDicomTreeElement& element, std::string_view workflow) {
    if (element.GetLevel() != level::Image)
        throw DMException(DMBasicErrorCode::POINTER_INVALID,
                          "Image object is invalid (" + std::string(workflow) + "))");
    if (const auto* image = dynamic_cast<const DMImage*>(&element))
        return *image;
    throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image object is inconsistent (LoadImageWorkflow)");
}
