#include "StudyDataModel/DMPictorialIndexConfiguration.h"

#include "DicomDataModel/DMDicomTreeElement.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraInfrastructure/DMException.h"

bool DMPictorialIndexConfiguration::ShowsAllThumbnails(const DMDicomTreeElement* series) const {
    if (!series)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Series is invalid.\n");
    return ContainsModality(series->GetAttributeValue(tag::Modality).value_or(""));
}
