#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"

bool DMPictorialIndexConfiguration::ShowsAllThumbnails(const DMDicomTreeElement* series) const {
    if (!series)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Series is invalid.\n");
    return ContainsModality(series->GetAttributeValue(tag::Modality).value_or(""));
}
