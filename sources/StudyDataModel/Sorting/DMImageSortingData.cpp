#include "StudyDataModel/Sorting/DMImageSortingData.h"

#include "StudyDataModel/Sorting/DMImageSortingMetaModel.h"
#include "StudyDataModel/Sorting/DMSortByNumber.h"
#include "StudyDataModel/Sorting/DMSortByString.h"
#include "StudyDataModel/Sorting/DMSortByTime.h"

std::unique_ptr<DMSortMethod> DMImageSortingData::CreateSortMethod() const {
    const auto attribute = DMImageSortingMetaModel::GetInstance().CreateTagDefinition(mSortAttribute);
    if (!attribute)
        return nullptr;
    const bool ascending = mSortDirection == Ascending;
    switch (attribute->valueRepresentation) {
    case DMValueRepresentation::DA:
    case DMValueRepresentation::DT:
    case DMValueRepresentation::TM:
        return std::make_unique<DMSortByTime>(*attribute, ascending);
    case DMValueRepresentation::AE:
    case DMValueRepresentation::SQ:
    case DMValueRepresentation::UT:
        return nullptr;
    default:
        if (IsNumericRepresentation(attribute->valueRepresentation))
            return std::make_unique<DMSortByNumber>(*attribute, ascending);
        return std::make_unique<DMSortByString>(*attribute, ascending);
    }
}
